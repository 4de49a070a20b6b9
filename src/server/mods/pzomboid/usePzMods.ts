import { computed, onScopeDispose, reactive, shallowReactive, watch } from 'vue'
import { usePermissions } from '@/core/access/permissions'
import { askAgent } from '@/core/asking/askAgent'
import { createPool } from '@/core/asking/createPool'
import { useBusy } from '@/core/asking/useBusy'
import { useLatest } from '@/core/asking/useLatest'
import { isPassing, useRepeats } from '@/core/asking/useRepeats'
import { isWorkshopId } from '@/core/mods/modIds'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { ModId } from '@/core/protocol/mods'
import type { ServerModEntry } from '@/core/protocol/servers'
import { useI18n } from '@/core/texts/texts'
import type { ServerTabProps } from '../../serverTab'
import { keyOf, placeOfDrop, useLoadOrder, type Drop } from '../core/useLoadOrder'
import { useModList } from '../core/useModList'
import { notRegistered, PZ_TITLE, waitForSubitems } from './prepareItem'
import { enabledSubitemsFromMetadata, extractSubitems, parseSubitemList } from './subitems'

const REQUEST_MS = 30_000

/** Questions about items. */
const AT_ONCE = 4

export type PzMods = ReturnType<typeof usePzMods>

function inLoadOrder(mods: readonly ServerModEntry[]) {
  const places = new Map(mods.map((mod, place) => [mod, mod.level ?? place]))
  return mods.toSorted((one, other) => places.get(one)! - places.get(other)!)
}

/** The list of `useModList` in load order, with the subitems of each mod. `ask` puts a question to the operator. */
export function usePzMods(props: Readonly<ServerTabProps>, ask: (question: string) => Promise<boolean>) {
  const { agent, server } = props
  const { t } = useI18n()
  const { hasPermission } = usePermissions()
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  /** What each item carries, by its id; nothing for one that the agent hasn't told of. */
  const subitems = shallowReactive(new Map<string, readonly string[]>())
  /** For which the agent has said what it knows, if only that it doesn't know them. */
  const answered = shallowReactive(new Set<string>())
  const availableOf = ({ mod_id: id }: ServerModEntry) => subitems.get(String(id)) ?? []
  const enabledOf = (mod: ServerModEntry) => enabledSubitemsFromMetadata(mod, availableOf(mod))

  const list = useModList(props, { texts: 'ViewPzomboid', catalogueKey: PZ_TITLE, partsOf: availableOf })
  const { about } = list

  async function loadSubitems(id: ModId) {
    const reply = await askAgent(agent, 'mod', { entity_id: String(id), type: 'steam' })
    if (reply.status === 'ok') subitems.set(String(id), extractSubitems(reply))
    if (reply.status === 'ok' || !isPassing(reply)) answered.add(String(id))
    return reply
  }
  const ids = computed(() => list.mods.value.map(mod => mod.mod_id).filter(isWorkshopId))
  const begin = useLatest()
  const repeats = useRepeats()
  /** Of hundreds of items asked for at once, agents leave some unanswered. */
  async function loadMissing() {
    const isLatest = begin()
    const inPool = createPool(AT_ONCE)
    const missing = ids.value.filter(id => !subitems.get(String(id))?.length)
    const replies = await Promise.all(
      missing.map(id => inPool(async () => (isLatest() ? loadSubitems(id) : undefined))),
    )
    const unanswered = replies.find(reply => reply?.status === 'error' && isPassing(reply))
    if (isLatest()) repeats.noteReply(unanswered ?? { status: 'ok' }, loadMissing)
  }
  watch(() => ids.value.join(' '), loadMissing, { immediate: true })
  // The agent may have read an item only while it was installed.
  watch(
    () => list.work.runs.value.size,
    (now, before) => now < before && void loadMissing(),
  )

  const ordered = computed(() => inLoadOrder(list.mods.value))

  const isOutdated = ({ mod_id: id, version }: ServerModEntry) => {
    const latest = list.catalogue.find(id)?.v
    if (!latest || !isWorkshopId(id)) return false
    return [list.inRepository(id)?.version, version].some(
      known => !!known && String(known) !== String(latest),
    )
  }

  const {
    isChanging,
    inTurn,
    change: changeOrder,
  } = useLoadOrder(agent, server, {
    shown: () => ordered.value,
    reload: list.load,
    removals: list.removals,
    texts: 'ViewPzomboid',
    inOrder: inLoadOrder,
    idOf: mod => String(mod.mod_id),
  })
  /** To where the mod was dropped, or a step from where it stands. */
  async function move(mod: ServerModEntry, to: Drop | { step: 1 | -1 }) {
    const isMoved = await changeOrder(mod, (mods, current) => {
      const place = 'step' in to ? mods.indexOf(current) + to.step : placeOfDrop(mods, to)
      const isIn = (after: readonly ServerModEntry[]) => !!after[place] && keyOf(after[place]) === keyOf(mod)
      return mods[place] && { hierarchy: place, server_mod: false, isIn }
    })
    const title = t('ViewPzomboid.messages.modOrderUpdated', { mod: list.nameOf(mod) })
    if (isMoved) notify({ type: 'success', about, title })
    return isMoved
  }

  const working = shallowReactive(new Set<string>())
  async function whileWorking({ mod_id: id }: ServerModEntry, act: () => Promise<unknown>) {
    if (working.has(String(id))) return
    working.add(String(id))
    try {
      await act()
    } finally {
      working.delete(String(id))
    }
  }

  /** Sends the whole list of what is on. */
  async function enable(mod: ServerModEntry, wanted: readonly string[]) {
    const chosen = parseSubitemList(wanted)
    const unknown = chosen.filter(id => !availableOf(mod).includes(id))
    if (unknown.length) {
      const title = t('ViewPzomboid.messages.unknownSubitems', { ids: unknown.join(', ') })
      notify({ type: 'error', about, title })
      return false
    }
    // The request names the mod's place as well, which must not be one that it has left meanwhile.
    return inTurn(mod, async (mods, current) => {
      const reply = await askAgent(agent, 'mod_change', {
        server,
        entity_id: String(current.mod_id),
        server_mod: false,
        subitems: chosen,
        hierarchy: current.level ?? mods.indexOf(current),
      })
      await list.load()
      if (reply.status === 'ok') return true
      notifyFailure('ViewPzomboid.messages.subitemsUpdateFailed', reply, { about })
      return false
    })
  }

  const change = (mod: ServerModEntry, wanted: readonly string[]) =>
    whileWorking(mod, async () => {
      if (await enable(mod, wanted))
        notify({ type: 'success', about, title: t('ViewPzomboid.messages.subitemsUpdated') })
    })

  /** Has the agent read an item anew, and asks whether subitems that weren't there before shall be on. */
  const refresh = (mod: ServerModEntry) =>
    whileWorking(mod, async () => {
      const id = mod.mod_id
      const known = subitems.get(String(id))
      const notice = { id: Number(id), title: PZ_TITLE }
      const reply = await askAgent(agent, 'notify_update_mod', notice, REQUEST_MS)
      if (reply.status === 'error')
        return notifyFailure('ViewPzomboid.messages.refreshFailed', reply, { about })
      const { end } = await waitForSubitems(agent, id)
      if (end === 'notRegistered') {
        const title = t('ViewPzomboid.messages.refreshFailed', { error: notRegistered(id) })
        return notify({ type: 'error', about, title })
      }
      await Promise.all([loadSubitems(id), list.loadRepository()])

      // When the first look failed, nobody knows what is new. What was chosen isn't, even if the agent names it only now.
      const old = known && [...known, ...parseSubitemList(mod.metadata)]
      const found = old ? availableOf(mod).filter(subitem => !old.includes(subitem)) : []
      if (!found.length)
        return notify({ type: 'success', about, title: t('ViewPzomboid.messages.subitemsRefreshed') })
      const before = enabledOf(mod).filter(subitem => !found.includes(subitem))
      const count = found.length
      const question = t('ViewPzomboid.messages.newSubitemsPrompt', { count, ids: found.join(', ') })
      const isWanted = await ask(question)
      if (isLeft) return // nobody has answered, so they stay as the agent has them
      // Until somebody chooses, all are on: so "No" has to say which were.
      const isDone = await enable(mod, isWanted ? [...before, ...found] : before)
      if (isDone && isWanted)
        notify({ type: 'success', about, title: t('ViewPzomboid.messages.subitemsUpdated') })
      if (isDone && !isWanted)
        notify({ type: 'info', about, title: t('ViewPzomboid.messages.newSubitemsNotEnabled', { count }) })
    })

  const canAskGame = computed(
    () => props.serverData.internal_state?.rcon_connected === true && hasPermission('server.rcon'),
  )
  const { busy, run } = useBusy()
  /** The game itself looks for updates and takes them. */
  const askGame = () =>
    run('asking', async () => {
      const payload = 'checkModsNeedUpdate'
      const reply = await askAgent(agent, 'server_rcon_send', { server, payload })
      if (reply.status === 'ok')
        notify({ type: 'success', about, title: t('ViewPzomboid.messages.checkModsForUpdatesSuccess') })
      else notifyFailure('ViewPzomboid.messages.checkModsForUpdatesFailed', reply, { about })
    })

  return reactive({
    ...list,
    ordered,
    availableOf,
    enabledOf,
    isOutdated,
    isChanging,
    move,
    change,
    refresh,
    canAskGame,
    askGame,
    outdated: computed(() => list.mods.value.filter(isOutdated)),
    isAskingGame: computed(() => busy.value !== undefined),
    isAnswered: ({ mod_id: id }: ServerModEntry) => answered.has(String(id)),
    isWorking: ({ mod_id: id }: ServerModEntry) => working.has(String(id)),
  })
}
