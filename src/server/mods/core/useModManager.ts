import { computed, reactive, ref, shallowReactive, shallowRef, watch } from 'vue'
import { agentIsAtLeast } from '@/core/access/permissions'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { useBusy } from '@/core/asking/useBusy'
import { useLatest } from '@/core/asking/useLatest'
import { useLoad } from '@/core/asking/useLoad'
import { isSameMod, isWorkshopId, versionsDiffer } from '@/core/mods/modIds'
import { useWorkshopCatalogue } from '@/core/mods/useWorkshopCatalogue'
import { useWorkshopQueries } from '@/core/mods/useWorkshopQueries'
import { notify, type NotificationType } from '@/core/notifications/notificationService'
import type { ModId, RepositoryMod } from '@/core/protocol/mods'
import type { ServerModEntry } from '@/core/protocol/servers'
import { useI18n } from '@/core/texts/texts'
import { getBundledTitle } from '@/core/titles/titles'
import { isPlainObject } from '@/core/values/isPlainObject'
import type { ServerTabProps } from '../../serverTab'
import { filterByFuzzyQuery } from './fuzzySearch'
import { installMod, removeFromServer } from './installMod'
import { useModWork } from './modWork'

/** Whose texts a manager speaks with: they name the same things by the same keys. */
export type ModTexts = 'ViewDayZ' | 'ViewSteamWorkshop'

type English = typeof import('@/languages/en.json')
type Shared<Group extends 'labels' | 'messages'> = keyof English['ViewDayZ'][Group] &
  keyof English['ViewSteamWorkshop'][Group]
type Message = Shared<'messages'>
type Text = `labels.${Shared<'labels'>}` | `messages.${Message}`

const REQUEST_MS = 30_000
/** Older agents don't say how a check went, so one second only tells whether they have begun. */
const OLD_CHECK_MS = 1_000
const CHECK_PAUSE_MS = 5_000

export type ModManager = ReturnType<typeof useModManager>

/**
 * What every manager of workshop mods does: the server's list, which of it the agent keeps up to date, updates, removal
 * and the search. The server's own agent answers all of it; what is shown follows its version.
 */
export function useModManager(
  props: Readonly<ServerTabProps>,
  { texts, catalogueKey }: { texts: ModTexts; catalogueKey: string },
) {
  const { agent, server } = props
  const { t } = useI18n()
  const work = useModWork(agent, server)
  const catalogue = useWorkshopCatalogue(catalogueKey)

  const text = (key: Text, parameters?: Record<string, unknown>) => t(`${texts}.${key}`, parameters)
  const say = (type: NotificationType, message: Message, parameters?: Record<string, unknown>) =>
    notify({ type, title: text(`messages.${message}`, parameters) })

  const knowsVersions = computed(() => agentIsAtLeast('1.1.53', agent))
  const canQuery = computed(() => agentIsAtLeast('1.1.55', agent))

  // The list

  const { content, failure, load } = useLoad(
    () => askAgent(agent, 'server', { server }),
    reply => reply.server && (reply.server.mods ?? []),
  )
  const mods = computed<readonly ServerModEntry[]>(() => content.value ?? [])

  const nameOf = (mod: ServerModEntry) =>
    String(catalogue.find(mod.mod_id)?.title || mod.folder || mod.mod_id || '')

  const search = ref('')
  const isSearching = computed(() => search.value.trim() !== '')
  const find = (among: readonly ServerModEntry[]) =>
    filterByFuzzyQuery(among, search.value, mod => [
      mod.mod_id,
      catalogue.find(mod.mod_id)?.title,
      mod.folder,
    ])

  // What the agent's repository holds of it

  /** Unknown when the agent doesn't say. */
  const bindings = shallowRef<{ ids: ReadonlySet<string>; versions: Record<string, unknown> }>()
  const beginBindings = useLatest()
  async function loadBindings() {
    const isLatest = beginBindings()
    const reply = await askAgent(agent, 'server_mod_bindings', { server })
    if (!isLatest()) return
    const { server_mod_bindings: ids, versions } = (reply.status === 'ok' && reply.parameters) || {}
    bindings.value =
      ids === undefined
        ? undefined
        : { ids: new Set((ids ?? []).map(String)), versions: isPlainObject(versions) ? versions : {} }
  }

  const repository = shallowRef(new Map<string, RepositoryMod>())
  const beginRepository = useLatest()
  async function loadRepository() {
    const title = getBundledTitle(props.serverData.title) || props.serverData.title
    if (!title) return
    const isLatest = beginRepository()
    const reply = await askAgent(agent, 'title_mods', { title })
    const found = reply.status === 'ok' ? reply.parameters?.mods : undefined
    if (!isLatest()) return
    repository.value = new Map((Array.isArray(found) ? found : []).map(mod => [String(mod.id ?? ''), mod]))
  }

  const reload = () => Promise.all([load(), loadBindings(), loadRepository()])
  void reload()
  void catalogue.load()
  // Work that ended, also one that an earlier visit to the tab began, has changed the server.
  watch(
    () => work.runs.value.size,
    (now, before) => now < before && void reload(),
  )

  const isBound = ({ mod_id: id }: ServerModEntry) =>
    !bindings.value || !isWorkshopId(id) || bindings.value.ids.has(String(id))
  const unbound = computed(() => mods.value.filter(mod => !isBound(mod)))

  const isOutdated = ({ mod_id: id }: ServerModEntry) =>
    knowsVersions.value &&
    props.serverData.state !== 'server.running' &&
    isWorkshopId(id) &&
    versionsDiffer(bindings.value?.versions[String(id)], catalogue.find(id)?.v)

  // Removal and updates

  const removing = reactive(new Set<string>())
  /** False when the agent refused it. */
  async function remove({ mod_id: id }: ServerModEntry) {
    const key = String(id)
    if (removing.has(key)) return false
    removing.add(key)
    const refusal = await removeFromServer(agent, server, id)
    if (refusal)
      notify({
        type: 'error',
        title: text('messages.modFailedToRemove', { mod: id }),
        text: reasonOf(refusal),
      })
    else say('success', 'modRemoved', { mod: id })
    await reload()
    removing.delete(key)
    return !refusal
  }

  const updating = shallowReactive(new Set<string>())
  const checked = shallowReactive(new Set<string>())

  async function requestUpdate(modId: ModId) {
    const id = String(modId)
    if (updating.has(id)) return
    updating.add(id)
    const reply = await askAgent(agent, 'notify_update_mod', { id: Number(modId) }, REQUEST_MS)
    updating.delete(id)
    if (reply.status === 'ok') say('success', 'modUpdateRequested', { modId })
    else say('error', 'modUpdateRequestFailed', { modId, error: reasonOf(reply) })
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
      if (reply.status === 'error') say('error', 'checkInstalledModsFailed')
      else if (reply.parameters?.skipped === true) say('info', 'checkInstalledModsSkipped')
      else say('success', 'checkInstalledModsStarted')
    })

  async function refreshCatalogue() {
    if (await catalogue.load(true)) say('success', 'refreshedWorkshopIndex')
    else notify({ type: 'error', title: t('errors.load_failed') })
  }

  /** Installs the mods that lack a binding once more, which binds them. */
  const restoreBindings = () =>
    work.run('restore', async () => {
      const wanted = unbound.value.map(mod => ({ ...mod, name: nameOf(mod) }))
      let ok = 0
      for (const { mod_id: modId, server_mod = false, name } of wanted) {
        const { failure } = await installMod(agent, {
          ...{ entity_id: modId, server, server_mod, universe: 'steam', name },
        })
        if (failure) say('error', 'restoreBindingsModFailed', { modId, error: reasonOf(failure) })
        else ok++
      }
      const failed = wanted.length - ok
      if (!failed) say('success', 'restoreBindingsSuccess', { count: ok })
      else say(ok ? 'warning' : 'error', 'restoreBindingsPartial', { ok, failed })
    })

  return reactive({
    ...{ text, say, work, catalogue, canQuery, refreshCatalogue },
    ...{ content, mods, failure, load, reload, nameOf, search, isSearching, find },
    ...{ unbound, isBound, isOutdated, restoreBindings },
    ...{ remove, isRemoving: ({ mod_id: id }: ServerModEntry) => removing.has(String(id)) },
    ...{ checkForUpdate, checkAll, isCheckingAll: computed(() => busy.value === 'checking') },
    isUpdating: ({ mod_id: id }: ServerModEntry) => updating.has(String(id)),
    isChecking: ({ mod_id: id }: ServerModEntry) => checked.has(String(id)),
    query: ({ mod_id: id }: ServerModEntry) => queries.query(id),
    queryOf: ({ mod_id: id }: ServerModEntry) => queries.states.get(String(id)),
    downloadedAt: ({ mod_id: id }: ServerModEntry) => repository.value.get(String(id))?.updated_at,
    isInstalled: (id: ModId) => mods.value.some(mod => isSameMod(mod.mod_id, id)),
  })
}
