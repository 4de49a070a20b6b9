import { computed, reactive, shallowReactive } from 'vue'
import { agentIsAtLeast } from '@/core/access/permissions'
import { askAgent } from '@/core/asking/askAgent'
import { useBusy } from '@/core/asking/useBusy'
import { isWorkshopId, versionsDiffer } from '@/core/mods/modIds'
import { useWorkshopQueries } from '@/core/mods/useWorkshopQueries'
import { notify, type NotificationType } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { ModId } from '@/core/protocol/mods'
import type { ServerModEntry } from '@/core/protocol/servers'
import { useI18n } from '@/core/texts/texts'
import type { ServerTabProps } from '../../serverTab'
import { useModList, type English } from './useModList'

type Message = keyof English['ViewDayZ']['messages'] & keyof English['ViewSteamWorkshop']['messages']

const REQUEST_MS = 30_000
/** Older agents don't say how a check went, so one second only tells whether they have begun. */
const OLD_CHECK_MS = 1_000
const CHECK_PAUSE_MS = 5_000

export type ModManager = ReturnType<typeof useModManager>

/** The list of `useModList`, whose mods the agent updates: by itself, when asked, and after a look at the workshop. */
export function useModManager(
  props: Readonly<ServerTabProps>,
  { texts, catalogueKey }: { texts: 'ViewDayZ' | 'ViewSteamWorkshop'; catalogueKey: string },
) {
  const { agent } = props
  const { t } = useI18n()
  const list = useModList(props, { texts, catalogueKey })
  const { about, catalogue, bindings, loadBindings, loadRepository } = list

  const say = (type: NotificationType, message: Message, parameters?: Record<string, unknown>) =>
    notify({ type, about, title: t(`${texts}.messages.${message}`, parameters) })

  const knowsVersions = computed(() => agentIsAtLeast('1.1.53', agent))
  const canQuery = computed(() => agentIsAtLeast('1.1.55', agent))

  /** Apart, since the record itself is replaced every few seconds. */
  const isRunning = computed(() => props.serverData.state === 'server.running')
  const isOutdated = ({ mod_id: id }: ServerModEntry) =>
    knowsVersions.value &&
    !isRunning.value &&
    isWorkshopId(id) &&
    versionsDiffer(bindings.value?.versions[String(id)], catalogue.find(id)?.v)

  const updating = shallowReactive(new Set<string>())
  const checked = shallowReactive(new Set<string>())

  async function requestUpdate(modId: ModId) {
    const id = String(modId)
    if (updating.has(id)) return
    updating.add(id)
    const reply = await askAgent(agent, 'notify_update_mod', { id: Number(modId) }, REQUEST_MS)
    updating.delete(id)
    if (reply.status === 'ok') say('success', 'modUpdateRequested', { modId })
    else notifyFailure(`${texts}.messages.modUpdateRequestFailed`, reply, { names: { modId }, about })
    await loadBindings()
  }

  async function checkForUpdate({ mod_id: modId }: ServerModEntry) {
    const id = String(modId)
    if (!(Number(modId) > 0) || checked.has(id)) return
    checked.add(id)
    setTimeout(() => checked.delete(id), CHECK_PAUSE_MS)
    if (knowsVersions.value) return requestUpdate(modId)

    say('info', 'checkingForUpdate', { modId })
    const reply = await askAgent(agent, 'download_mod', { entity_id: modId }, OLD_CHECK_MS)
    if (reply.status === 'ok') say('success', 'modUpdateChecked', { modId })
    else if (reply.error === 'unsent') say('error', 'modUpdateCheckError', { modId })
    else say('warning', 'modUpdateCheckFailed', { modId })
  }

  const queries = useWorkshopQueries(agent, {
    ended(modId, outcome) {
      if (outcome === 'error') return say('error', 'workshopCheckFailed', { modId })
      if (outcome === 'found') say('success', 'workshopUpdateFound', { modId })
      else say('info', 'workshopUpToDate', { modId })
      void loadRepository()
    },
    downloaded: () => void Promise.all([loadRepository(), loadBindings()]),
  })

  const { busy, run } = useBusy<'checking'>()
  const checkAll = () =>
    run('checking', async () => {
      const reply = await askAgent(agent, 'trigger_update_reconciliation', undefined, REQUEST_MS)
      if (reply.status === 'error')
        notifyFailure(`${texts}.messages.checkInstalledModsFailed`, reply, { about })
      else if (reply.parameters?.skipped === true) say('info', 'checkInstalledModsSkipped')
      else say('success', 'checkInstalledModsStarted')
    })

  return reactive({
    ...list,
    canQuery,
    isOutdated,
    checkForUpdate,
    checkAll,
    isCheckingAll: computed(() => busy.value === 'checking'),
    isUpdating: ({ mod_id: id }: ServerModEntry) => updating.has(String(id)),
    isChecking: ({ mod_id: id }: ServerModEntry) => checked.has(String(id)),
    query: ({ mod_id: id }: ServerModEntry) => queries.query(id),
    queryOf: ({ mod_id: id }: ServerModEntry) => queries.states.get(String(id)),
  })
}
