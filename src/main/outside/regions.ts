import type { ContentSourceReply, OperatingRegionReply } from '@/bridge/channels'
import { ALLOWED_CONTENT_SOURCES, defaultOperatingRegion, resolveRegion } from '@/bridge/regions'
import type { Addresses } from './addresses'
import type { AppSettingsFile } from '../files/appSettings'
import { fetchJson } from './fetchJson'
import { SECOND } from '../time'

/** Of the host's settings file. */
export type RegionSettings = Pick<AppSettingsFile, 'getAppSetting' | 'setAppSetting'>

export type Regions = ReturnType<typeof createRegions>

/** Where the manager takes its content and updates from, and in which country it runs. */
export function createRegions(addresses: Addresses, settings: RegionSettings) {
  let { contentSource, updateHost } = defaultOperatingRegion
  let country: string | null = null

  return {
    contentSource: () => contentSource,
    updateHost: () => updateHost,
    /** Two letters, or null while nobody has answered. */
    country: () => country,

    async findCountry() {
      try {
        const reply = await fetchJson(`${addresses.countryEcho}/`, 4 * SECOND)
        const found = (reply as { country?: unknown } | null)?.country
        country = typeof found === 'string' ? found : null
      } catch {
        country = null // only the suggestion of a region hangs on it
      }
    },

    async applyPersistedRegion() {
      try {
        const region = resolveRegion(await settings.getAppSetting('operatingRegion'))
        if (!region) return
        ;({ contentSource, updateHost } = region)
        console.log('[Region] Loaded persisted region', region.id, contentSource)
      } catch (cause) {
        console.warn('[Region] Failed to load persisted region:', cause)
      }
    },

    async setOperatingRegion(id: string): Promise<OperatingRegionReply> {
      const region = resolveRegion(id)
      if (!region) {
        console.error('[Region] Unknown region id:', id)
        return { success: false, error: 'Unknown region id' }
      }
      ;({ contentSource, updateHost } = region)
      await settings.setAppSetting('operatingRegion', region.id)
      console.log('[Region] Operating region set to', region.id, contentSource)
      return { success: true, region: { id: region.id, contentSource, updateHost } }
    },

    setContentSource(hostName: string): ContentSourceReply {
      if (!ALLOWED_CONTENT_SOURCES.includes(hostName)) {
        console.error('Invalid content source domain:', hostName)
        return { success: false, error: 'Invalid domain' }
      }
      contentSource = hostName
      console.log('Content source updated to:', hostName)
      return { success: true, domain: hostName }
    },
  }
}
