import { computed, shallowRef, watch, type Ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { useBusy } from '@/core/asking/useBusy'
import { notify } from '@/core/notifications/notificationService'
import type { Success } from '@/core/protocol/envelope'
import type { ServerRecord } from '@/core/protocol/servers'
import { useI18n } from '@/core/texts/texts'
import { readOxide, type OxideStatus } from './oxideStatus'

type OxideAction =
  | 'plugin_manager_install'
  | 'plugin_manager_update'
  | 'plugin_manager_uninstall'
  | 'plugin_manager_set_autoupdate'
  | 'plugin_manager_discover'
type Message = keyof (typeof import('@/languages/en.json'))['ViewUmod']['messages']

const LIMIT_MS = 10 * 60_000

/** The plug-in framework of a server. One thing is done to it at a time. */
export function useOxide(
  agent: string,
  server: string,
  record: Readonly<Ref<ServerRecord>>,
  refresh: () => Promise<unknown>,
) {
  const { t } = useI18n()
  const { busy, run } = useBusy<OxideAction>()

  const status = shallowRef<OxideStatus>()
  watch(record, record => (status.value = readOxide(record) ?? status.value), { immediate: true })
  const canChange = computed(() => ['server.stopped', 'server.created'].includes(record.value.state ?? ''))

  /** True when the agent has done it. */
  const act = <Action extends OxideAction>(
    action: Action,
    parameters: object,
    done: (reply: Success<Action>) => [Message, Record<string, unknown>?],
    failed: Message,
  ) =>
    run(action, async () => {
      const ask = askAgent as (...question: unknown[]) => ReturnType<typeof askAgent<Action>>
      const reply = await ask(agent, action, { server, name: 'oxide', ...parameters }, LIMIT_MS)
      await refresh()
      if (reply.status === 'error') {
        const title = t(`ViewUmod.messages.${failed}`, { error: reasonOf(reply), ...parameters })
        notify({ type: 'error', title })
        return false
      }
      const [message, values] = done(reply)
      notify({ type: 'success', title: t(`ViewUmod.messages.${message}`, values) })
      return true
    })

  return {
    ...{ busy, status, canChange },
    install: () => act('plugin_manager_install', {}, () => ['oxideInstalled'], 'oxideInstallFailed'),
    update: () => act('plugin_manager_update', {}, () => ['oxideUpdated'], 'oxideUpdateFailed'),
    uninstall: () => act('plugin_manager_uninstall', {}, () => ['oxideUninstalled'], 'oxideUninstallFailed'),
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
        ({ parameters }) => ['discoverSuccess', { name, count: parameters?.discovered_mods ?? 0 }],
        'discoverFailed',
      ),
  }
}
