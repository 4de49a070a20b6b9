import type { WorkshopCatalogEntry } from '@/bridge/channels'
import type { Addresses } from './addresses'
import { fetchJson } from './fetchJson'
import type { Regions } from './regions'
import { MINUTE } from '../time'

/** Kept ready from the start; other catalogues are fetched when a screen asks. Every hour all of them are renewed. */
const MOD_LIST_GAMES = ['dayz', 'arma_platform']
const REFRESH_MS = 60 * MINUTE
const FETCH_TIMEOUT_MS = 2 * MINUTE

interface Catalogue {
  entries: WorkshopCatalogEntry[]
  /** Unknown for a list that only served a look-up, so that screens don't take it for a refresh. */
  fetchedAt: number | null
  /** By the text of the id. Built on first use. */
  index?: Map<string, WorkshopCatalogEntry>
}

/** The workshop catalogues of the current content source, in memory. */
export function createWorkshopCatalogues(addresses: Addresses, regions: Pick<Regions, 'contentSource'>) {
  const cached = new Map<string, Catalogue>()
  /** By address: the window opens while the first catalogues still come, and its questions wait for them. */
  const coming = new Map<string, Promise<Catalogue>>()

  const addressOf = (id: string) =>
    `${addresses.originOf(regions.contentSource())}/workshop/${encodeURIComponent(id)}.json`

  const findCatalogue = (id: string) => cached.get(id) ?? coming.get(addressOf(id))

  function fetchCatalogue(id: string, isRefresh: boolean): Promise<Catalogue> {
    const url = addressOf(id)
    const fetched = download(id, url, isRefresh).finally(() => {
      if (coming.get(url) === fetched) coming.delete(url)
    })
    coming.set(url, fetched)
    return fetched
  }

  async function download(id: string, url: string, isRefresh: boolean): Promise<Catalogue> {
    console.log('Fetching', url)
    const entries = await fetchJson(url, FETCH_TIMEOUT_MS, { 'Content-Type': 'application/json' })
    if (!Array.isArray(entries)) throw new Error(`The catalogue ${id} is not a list`)

    const catalogue = { entries, fetchedAt: isRefresh ? Date.now() : null }
    // An answer that the previous content source gave late must not stand for the new one.
    if (url === addressOf(id)) cached.set(id, catalogue)
    return catalogue
  }

  async function findOrFetch(id: string): Promise<Catalogue | null> {
    const known = findCatalogue(id)
    if (!known) console.log('Fetching mod list for', id)
    try {
      return await (known ?? fetchCatalogue(id, false))
    } catch (cause) {
      warnNotRetrieved(id, cause as Error)
      return null
    }
  }

  async function refresh() {
    console.log('Auto-refreshing mod data...')
    for (const id of new Set([...MOD_LIST_GAMES, ...cached.keys()])) {
      try {
        await fetchCatalogue(id, true)
        console.log('Auto-refreshed mod data for', id)
      } catch (cause) {
        console.error('Failed to auto-refresh mod data for', id, (cause as Error).message)
      }
    }
  }

  return {
    async requestModList(id: string, useCache: boolean) {
      const known = useCache && findCatalogue(id)
      try {
        const { entries } = await (known || fetchCatalogue(id, true))
        if (known) console.debug('Serving cached mod list for', id)
        else console.log('Refreshed mod list for', id)
        return entries
      } catch (cause) {
        warnNotRetrieved(id, cause as Error)
        return []
      }
    },

    async requestModInfo(id: string, modId: string | number) {
      const catalogue = await findOrFetch(id)
      return (catalogue && indexOf(id, catalogue).get(String(modId))) ?? null
    },

    async getModInfoCache(id: string) {
      const catalogue = await findOrFetch(id)
      return catalogue && Object.fromEntries(indexOf(id, catalogue))
    },

    getModDataTimestamp: (id: string) => cached.get(id)?.fetchedAt ?? null,
    clearModDataCache(id: string) {
      cached.delete(id)
      coming.delete(addressOf(id))
    },

    /** Fetches what most operators need first. Never rejects. */
    async fill() {
      for (const id of MOD_LIST_GAMES) {
        if (cached.has(id)) continue
        await fetchCatalogue(id, true).catch(cause => warnNotRetrieved(id, cause))
      }
    },

    /** Returns the function that ends the hourly refresh. */
    keepFresh() {
      const timer = setInterval(() => void refresh(), REFRESH_MS)
      return () => clearInterval(timer)
    },
  }
}

function warnNotRetrieved(id: string, cause: Error) {
  console.warn(`Failed to retrieve mod list for ${id}: ${cause.message}`)
}

function indexOf(id: string, catalogue: Catalogue) {
  if (catalogue.index) return catalogue.index
  console.log('Calculating info cache for', id)
  catalogue.index = new Map(
    catalogue.entries.filter(entry => entry?.id !== undefined).map(entry => [String(entry.id), entry]),
  )
  return catalogue.index
}
