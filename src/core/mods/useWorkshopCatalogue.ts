import { computed, ref, shallowRef } from 'vue'
import type { WorkshopCatalogEntry } from '@/bridge/channels'
import { useLatest } from '../asking/useLatest'
import type { ModId } from '../protocol/mods'

const OUTDATED_MS = 10 * 60_000

type Index = Record<string, WorkshopCatalogEntry>

/** The last index of each catalogue, by its key: handing 50,000 entries over takes the page longer than a frame. */
const kept = new Map<string, { fetchedAt: number; index: Index }>()

async function readIndex(key: string, fetchedAt: number | null): Promise<Index | undefined> {
  const last = kept.get(key)
  if (last && last.fetchedAt === fetchedAt) return last.index
  const index = await exfunctions.getModInfoCache(key)
  if (!index || !Object.keys(index).length) return undefined
  if (fetchedAt) kept.set(key, { fetchedAt, index })
  return index
}

/** The maker's catalogue of a game's mods, as the host keeps it. None while it is awaited or can't be had. */
export function useWorkshopCatalogue(key: string) {
  const index = shallowRef<Index>()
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
      const fetchedAt = await exfunctions.getModDataTimestamp(key)
      const found = await readIndex(key, fetchedAt)
      if (!isLatest()) return false
      index.value = found
      isOutdated.value = !!fetchedAt && Date.now() - fetchedAt > OUTDATED_MS
    } catch (cause) {
      console.warn('[Workshop] The catalogue could not be read:', cause)
      isFresh = false
    }
    if (isLatest()) isLoading.value = false
    return isFresh && index.value !== undefined
  }

  return {
    index,
    entries: computed(() => Object.values(index.value ?? {})),
    isLoading,
    /** It was fetched more than ten minutes before it was read. */
    isOutdated,
    load,
    find: (id: ModId): WorkshopCatalogEntry | undefined => index.value?.[String(id)],
  }
}
