/**
 * Browser mode: the page runs without a host and does for itself what it can. Installed under the same
 * names as the bridge's own objects, so callers need not know.
 */
import type { CertificateJudgement, HttpProxyRequest, WorkshopCatalogEntry } from './channels'
import { acceptKey } from './acceptedKeys'
import { gatewayUrl } from './gatewayUrl'
import { outsideAddresses } from './outsideAddresses'
import type { HostFunctions, HostWeb } from './page'
import { ALLOWED_CONTENT_SOURCES, defaultOperatingRegion } from './regions'

/**
 * What one successful fetch brought. A renewal replaces the whole object, so an index never
 * outlives the list it was built from.
 */
interface Catalogue {
  list: WorkshopCatalogEntry[]
  /** Built at the first look-up after a fetch. */
  index?: Record<string, WorkshopCatalogEntry>
  /** Milliseconds since 1970. */
  fetchedAt: number
}

const RENEWAL_MS = 60 * 60_000

const STORED_SETTINGS = 'velmora_manager_settings'

/**
 * Settings that are absent, can't be parsed or name a host outside the allowed list all lead to
 * the default region's source.
 */
function storedContentSource() {
  try {
    const source = JSON.parse(localStorage.getItem(STORED_SETTINGS) ?? '{}')?.advanced?.contentSource
    if (ALLOWED_CONTENT_SOURCES.includes(source)) return source as string
  } catch {
    // damaged settings are the settings store's to mend
  }
  return defaultOperatingRegion.contentSource
}

/**
 * Each call begins with an empty cache, its own content source and its own renewal interval.
 */
function createHostFunctions(): HostFunctions {
  const catalogues = new Map<string, Catalogue>()
  let contentSource = storedContentSource()

  // A failure answers with an empty list and leaves the cached catalogue as it was. Callers can't
  // tell it from an empty catalogue by the answer alone.
  async function requestModList(id: string, useCache = true) {
    const cached = catalogues.get(id)
    if (useCache && cached) return cached.list
    try {
      const origin = outsideAddresses.contentOrigin || `https://${contentSource}`
      // Encoding keeps the id within one path segment: 'a/b' becomes 'a%2Fb'.
      const url = `${origin}/workshop/${encodeURIComponent(id)}.json`
      // With 'no-cache' the browser checks its stored copy with the server first, so a renewal
      // doesn't just repeat an old answer.
      const response = await fetch(url, { credentials: 'omit', cache: 'no-cache' })
      if (!response.ok) return []
      const body: unknown = await response.json()
      // An error object sent with status 200 would otherwise take the place of a good catalogue.
      if (!Array.isArray(body)) return []
      catalogues.set(id, { list: body, fetchedAt: Date.now() })
      return body
    } catch (cause) {
      console.warn('[web] Mod list fetch failed:', cause)
      return []
    }
  }

  setInterval(() => {
    // Renews only what was fetched before and not cleared since. Without `false` the cached list
    // would come back and nothing be fetched.
    for (const id of catalogues.keys()) void requestModList(id, false)
  }, RENEWAL_MS)

  async function getModInfoCache(id: string) {
    // The map is read again after this, because the fetch stores a catalogue only when it
    // succeeds. The empty answer below isn't kept, so the next question tries again.
    if (!catalogues.has(id)) await requestModList(id, false)
    const catalogue = catalogues.get(id)
    if (!catalogue) return {}
    // Entries that are null or have no id stay in the list but are left out here. Where an id
    // occurs twice, the later entry wins.
    catalogue.index ??= Object.fromEntries(
      catalogue.list.filter(entry => entry?.id !== undefined).map(entry => [entry.id, entry]),
    )
    return catalogue.index
  }

  return {
    requestModList,
    getModInfoCache,
    requestModInfo: async (id, modId) => (await getModInfoCache(id))[modId] ?? null,
    getModDataTimestamp: async id => catalogues.get(id)?.fetchedAt ?? null,
    clearModDataCache: async id => {
      catalogues.delete(id)
      return true
    },
    getContentSource: async () => contentSource,
    // Takes effect with the next fetch. Catalogues already cached stay in use until they are
    // cleared or the hourly renewal replaces them.
    async setContentSource(hostName) {
      if (!ALLOWED_CONTENT_SOURCES.includes(hostName)) return { success: false, error: 'Invalid domain' }
      contentSource = hostName
      return { success: true, domain: hostName }
    },
    // Any failure gives null, for which `findRegionForCountry` finds no region.
    async getGeoCountry() {
      try {
        const response = await fetch(outsideAddresses.countryEcho, { credentials: 'omit' })
        return response.ok ? ((await response.json())?.country ?? null) : null
      } catch {
        return null
      }
    },
    setOperatingRegion: async () => ({ success: true }),
    getOperatingRegions: async () => [],
    ipdata: async () => null,
    // This and `findRenewedKey` each fetch a judgement of their own, and a failure rejects towards
    // the caller instead of becoming a default answer.
    isDistrusted: async url => (await judgeCertificate(url)).isDistrusted,
    findRenewedKey: async url => (await judgeCertificate(url)).renewedKey,
    trustAgentKey: async (url, key) => acceptKey(url, key),
  }
}

/** Rejects when the gateway offers no such judgement. */
const judgeCertificate = async (url: string): Promise<CertificateJudgement> =>
  (await fetch(gatewayUrl('/certificate', url))).json()

const hostWeb: HostWeb = {
  async fetch({ hostname, path = '/', method = 'GET', headers = {} }: HttpProxyRequest) {
    const response = await fetch(`https://${hostname}${path}`, { method, headers, credentials: 'omit' })
    return {
      statusCode: response.status,
      headers: Object.fromEntries(response.headers),
      body: await response.text(),
    }
  },
}

export function installWebFallbacks() {
  Object.assign(globalThis, { exfunctions: createHostFunctions(), web: hostWeb })
}
