import { computed, shallowRef, watch, type Ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { askThroughLoss } from '@/core/asking/askThroughLoss'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Success } from '@/core/protocol/envelope'
import type { ServerRecord } from '@/core/protocol/servers'
import { aboutServer } from '@/core/servers/about'
import { useI18n } from '@/core/texts/texts'
import type { OxideAction, useModWork } from '../core/modWork'
import { readOxide, type OxideStatus } from './oxideStatus'

type Message = keyof (typeof import('@/languages/en.json'))['ViewUmod']['messages']

const LIMIT_MS = 10 * 60_000

/** What the buttons call it. */
const acts = {
  plugin_manager_install: 'ViewUmod.labels.installOxide',
  plugin_manager_update: 'ViewUmod.labels.updateOxide',
  plugin_manager_uninstall: 'ViewUmod.labels.uninstallOxide',
  plugin_manager_set_autoupdate: 'ViewUmod.labels.autoupdate',
  plugin_manager_discover: 'ViewUmod.labels.discoverTitle',
} as const

/** The plug-in framework of a server. One thing is done to it at a time, also when the tab was left meanwhile. */
export function useOxide(
  agent: string,
  server: string,
  {
    record,
    work,
    refresh,
  }: {
    record: Readonly<Ref<ServerRecord>>
    work: ReturnType<typeof useModWork>
    refresh: () => Promise<unknown>
  },
) {
  const { t } = useI18n()
  const about = aboutServer(agent, server)
  /** Plug-ins need it as it is while they are installed. */
  const busy = computed(() =>
    [...work.runs.value].find(kind => kind === 'install' || kind.startsWith('plugin_manager_')),
  )

  const status = shallowRef<OxideStatus>()
  watch(record, record => (status.value = readOxide(record) ?? status.value), { immediate: true })
  const canChange = computed(() => ['server.stopped', 'server.created'].includes(record.value.state ?? ''))

  /** True when the agent has done it. */
  async function act<Action extends OxideAction>(
    action: Action,
    parameters: object,
    done: (reply?: Success<Action>) => [Message, Record<string, unknown>?],
    failed: Message,
    isDone?: (status: OxideStatus) => boolean,
  ) {
    if (busy.value) return false
    let isSuccess = false
    await work.run(action, async () => {
      const ask = askThroughLoss as (...question: unknown[]) => ReturnType<typeof askThroughLoss<Action>>
      const reply = await ask(agent, action, { server, name: 'oxide', ...parameters }, LIMIT_MS)
      await refresh()
      // Asked again after a lost connection, the agent refuses what it has done already.
      isSuccess = reply.status === 'ok' || (reply.wasRepeated && isDone !== undefined && (await is(isDone)))
      if (reply.status === 'error' && !isSuccess) {
        notifyFailure(`ViewUmod.messages.${failed}`, reply, {
          names: { ...parameters },
          about,
          duration: 0,
          act: acts[action],
        })
        return
      }
      const [message, values] = done(reply.status === 'ok' ? reply : undefined)
      notify({ type: 'success', about, title: t(`ViewUmod.messages.${message}`, values) })
    })
    return isSuccess
  }

  async function is(isDone: (status: OxideStatus) => boolean) {
    const reply = await askAgent(agent, 'server', { server })
    const now = reply.status === 'ok' && reply.server ? readOxide(reply.server) : undefined
    return now !== undefined && isDone(now)
  }

  return {
    busy,
    status,
    canChange,
    hasNotice: work.hasNotice,
    install: () =>
      act(
        'plugin_manager_install',
        {},
        () => {
          work.hasNotice.value = true
          return ['oxideInstalled']
        },
        'oxideInstallFailed',
        now => now.isInstalled,
      ),
    update: () => act('plugin_manager_update', {}, () => ['oxideUpdated'], 'oxideUpdateFailed'),
    uninstall: () =>
      act(
        'plugin_manager_uninstall',
        {},
        () => ['oxideUninstalled'],
        'oxideUninstallFailed',
        now => !now.isInstalled,
      ),
    setAutoupdate: (isOn: boolean) =>
      act(
        'plugin_manager_set_autoupdate',
        { auto_update: isOn },
        () => [isOn ? 'autoupdateEnabled' : 'autoupdateDisabled'],
        'autoupdateFailed',
      ),
    discover: (name: 'oxide' | 'harmony') =>
      act(
        'plugin_manager_discover',
        { name },
        reply => ['discoverSuccess', { name, count: reply?.parameters?.discovered_mods ?? 0 }],
        'discoverFailed',
      ),
  }
}
