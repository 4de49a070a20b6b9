import { computed, ref, shallowRef } from 'vue'
import type { WorkshopCatalogEntry } from '@/bridge/channels'
import { useLatest } from '../asking/useLatest'
import type { ModId } from '../protocol/mods'

const OUTDATED_MS = 10 * 60_000

interface Catalogue {
  fetchedAt: number | null
  byId: Record<string, WorkshopCatalogEntry>
  entries: readonly WorkshopCatalogEntry[]
}

/** The last one of each key: to take over 50,000 entries costs the page more than a frame. */
const kept = new Map<string, Catalogue>()

async function read(key: string): Promise<Catalogue | undefined> {
  const fetchedAt = await exfunctions.getModDataTimestamp(key)
  const last = kept.get(key)
  if (fetchedAt && last?.fetchedAt === fetchedAt) return last
  const byId = await exfunctions.getModInfoCache(key)
  const entries = Object.values(byId ?? {})
  if (!byId || !entries.length) return undefined
  const catalogue = { fetchedAt, byId, entries }
  kept.set(key, catalogue)
  return catalogue
}

/** The maker's catalogue of a game's mods, as the host keeps it. None while it is awaited or can't be had. */
export function useWorkshopCatalogue(key: string) {
  const catalogue = shallowRef<Catalogue>()
  const isLoading = ref(false)
  const isOutdated = ref(false)
  const begin = useLatest()

  /** True when the catalogue is there; `anew` has the host fetch it again. */
  async function load(anew = false): Promise<boolean> {
    if (!key) return false
    const isLatest = begin()
    isLoading.value = true
    let isFresh = true
    try {
      // A host that couldn't fetch the list answers with none, and keeps the one that it had.
      if (anew) isFresh = (await exfunctions.requestModList(key, false)).length > 0
      const found = await read(key)
      if (!isLatest()) return isFresh && found !== undefined
      catalogue.value = found
      isOutdated.value = !!found?.fetchedAt && Date.now() - found.fetchedAt > OUTDATED_MS
    } catch (cause) {
      console.warn('[Workshop] The catalogue could not be read:', cause)
      isFresh = false
    }
    if (isLatest()) isLoading.value = false
    return isFresh && catalogue.value !== undefined
  }

  return {
    index: computed(() => catalogue.value?.byId),
    entries: computed(() => catalogue.value?.entries ?? []),
    isLoading,
    /** It was fetched more than ten minutes before it was read. */
    isOutdated,
    load,
    find: (id: ModId): WorkshopCatalogEntry | undefined => catalogue.value?.byId[String(id)],
  }
}
