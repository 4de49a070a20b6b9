import { computed, ref, shallowRef, watch, type UnwrapNestedRefs } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { askThroughLoss } from '@/core/asking/askThroughLoss'
import { reasonOf } from '@/core/asking/reasonOf'
import { useLatest } from '@/core/asking/useLatest'
import { useLoad } from '@/core/asking/useLoad'
import { useRepeats } from '@/core/asking/useRepeats'
import { installMod } from '@/core/mods/installMod'
import { isSameMod, isWorkshopId } from '@/core/mods/modIds'
import { useWorkshopCatalogue } from '@/core/mods/useWorkshopCatalogue'
import { notify } from '@/core/notifications/notificationService'
import type { ModId, RepositoryMod } from '@/core/protocol/mods'
import type { ServerModEntry } from '@/core/protocol/servers'
import { aboutServer } from '@/core/servers/about'
import { useI18n } from '@/core/texts/texts'
import { getBundledTitle } from '@/core/titles/titles'
import { writeExactJson } from '@/core/values/exactNumbers'
import { isPlainObject } from '@/core/values/isPlainObject'
import type { ServerTabProps } from '../../serverTab'
import { filterByFuzzyQuery } from './fuzzySearch'
import { tellEnd, useModWork } from './modWork'
import { useRemoval } from './useRemoval'

/** Whose texts a manager speaks with: they name the same things by the same keys. */
type ModTexts = 'ViewDayZ' | 'ViewSteamWorkshop' | 'ViewPzomboid'

export type English = typeof import('@/languages/en.json')
type Shared<Group extends 'labels' | 'messages'> = keyof English['ViewDayZ'][Group] &
  keyof English['ViewSteamWorkshop'][Group] &
  keyof English['ViewPzomboid'][Group]
type Text = `labels.${Shared<'labels'>}` | `messages.${Shared<'messages'>}`

export type ModList = UnwrapNestedRefs<ReturnType<typeof useModList>>

/** The workshop mods of a server: which it has, which of them the agent keeps up to date, removal and the search. */
export function useModList(
  props: Readonly<ServerTabProps>,
  {
    texts,
    catalogueKey,
    partsOf = () => [],
  }: {
    texts: ModTexts
    catalogueKey: string
    /** What else a search finds a mod by. */
    partsOf?: (mod: ServerModEntry) => readonly string[]
  },
) {
  const { agent, server } = props
  /** For messages that may come when the tab is left. */
  const about = aboutServer(agent, server)
  const { t } = useI18n()
  const work = useModWork(agent, server)
  const catalogue = useWorkshopCatalogue(catalogueKey)

  const text = (key: Text, parameters?: Record<string, unknown>) => t(`${texts}.${key}`, parameters)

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
      ...partsOf(mod),
    ])

  // What the agent's repository holds of it

  /** Unknown when the agent refuses to tell. */
  const bindings = shallowRef<{ ids: ReadonlySet<string>; versions: Record<string, unknown> }>()
  const beginBindings = useLatest()
  const bindingRepeats = useRepeats()
  async function loadBindings() {
    const isLatest = beginBindings()
    const reply = await askAgent(agent, 'server_mod_bindings', { server })
    if (!isLatest()) return
    bindingRepeats.noteReply(reply, loadBindings)
    if (reply.status === 'error') return void (bindings.value = undefined)
    const { server_mod_bindings: ids = [], versions } = reply.parameters ?? {}
    bindings.value = { ids: new Set(ids.map(String)), versions: isPlainObject(versions) ? versions : {} }
  }

  const repository = shallowRef(new Map<string, RepositoryMod>())
  const beginRepository = useLatest()
  const repositoryRepeats = useRepeats()
  async function loadRepository() {
    const title = getBundledTitle(props.serverData.title) || props.serverData.title
    if (!title) return
    const isLatest = beginRepository()
    const reply = await askAgent(agent, 'title_mods', { title })
    if (!isLatest()) return
    repositoryRepeats.noteReply(reply, loadRepository)
    if (reply.status !== 'ok') return
    const found = reply.parameters?.mods
    repository.value = new Map((Array.isArray(found) ? found : []).map(mod => [String(mod.id ?? ''), mod]))
  }

  const reload = () => Promise.all([load(), loadBindings(), loadRepository()])
  void reload()
  void catalogue.load()
  // Others may work on the list too, or switch parts of a mod on and off, and an import may go on.
  watch(() => writeExactJson(props.serverData.mods), reload)
  // Work that ended, also one that an earlier visit to the tab began, has changed the server.
  watch(
    () => work.runs.value.size,
    (now, before) => now < before && void reload(),
  )

  const isBound = ({ mod_id: id }: ServerModEntry) =>
    !bindings.value || !isWorkshopId(id) || bindings.value.ids.has(String(id))
  const unbound = computed(() => mods.value.filter(mod => !isBound(mod)))

  // Changes

  const { remove, removals, isRemoving } = useRemoval(agent, server, {
    reload,
    act: texts === 'ViewPzomboid' ? 'ViewPzomboid.labels.removeMod' : 'ViewSteamWorkshop.labels.removeMod',
    removed: mod => text('messages.modRemoved', { mod }),
    failed: (mod, error) => ({ title: text('messages.modFailedToRemove', { mod }), text: error }),
  })

  async function refreshCatalogue() {
    const isThere = await catalogue.load(true)
    notify({
      type: isThere ? 'success' : 'error',
      title: isThere ? text('messages.refreshedWorkshopIndex') : t('errors.load_failed'),
    })
  }

  /** Installs the mods that lack a binding once more, which binds them; but none that was removed meanwhile. */
  const restoreBindings = () =>
    work.run('restore', async () => {
      const wanted = unbound.value.map(mod => ({ ...mod, name: nameOf(mod) }))
      const faults: string[] = []
      let ok = 0
      for (const { mod_id: modId, server_mod, name } of wanted) {
        await removals.get(String(modId))
        const now = await askThroughLoss(agent, 'server', { server })
        const left = now.status === 'ok' && now.server ? (now.server.mods ?? []) : wanted
        if (!left.some(mod => isSameMod(mod.mod_id, modId))) continue
        const { failure } = await installMod(agent, {
          entity_id: modId,
          server,
          server_mod: !!server_mod,
          universe: 'steam',
          name,
        })
        const names = { modId: name === String(modId) ? name : `${name} (${modId})` }
        if (failure)
          faults.push(text('messages.restoreBindingsModFailed', { ...names, error: reasonOf(failure) }))
        else ok++
      }
      const failed = faults.length
      const title = failed
        ? text('messages.restoreBindingsPartial', { ok, failed })
        : text('messages.restoreBindingsSuccess', { count: ok })
      tellEnd(about, title, { ok, faults })
    })

  return {
    about,
    text,
    work,
    catalogue,
    refreshCatalogue,
    content,
    mods,
    failure,
    load,
    reload,
    nameOf,
    search,
    isSearching,
    find,
    bindings,
    loadBindings,
    unbound,
    isBound,
    restoreBindings,
    removals,
    remove: ({ mod_id: id }: ServerModEntry) => remove(id),
    isRemoving: ({ mod_id: id }: ServerModEntry) => isRemoving(id),
    loadRepository,
    inRepository: (id: ModId) => repository.value.get(String(id)),
    isInstalled: (id: ModId) => mods.value.some(mod => isSameMod(mod.mod_id, id)),
  }
}
