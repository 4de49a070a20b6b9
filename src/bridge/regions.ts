/** An operating region decides which of the maker's hosts the manager takes catalogues and updates from. */
export interface OperatingRegion {
  id: string
  label: string
  /** Host name of the content host, which holds the workshop catalogues. */
  contentSource: string
  /** Host name of the update feed. */
  updateHost: string
  /** Country codes in upper case; a visitor from one of them is offered this region first. */
  autoSelectCountries: string[]
  isDefault: boolean
}

const contentHost = 'content.torvex.example'
const modListHost = 'mods.torvex.example'
const olderGatewayHost = 'ru.torvex.example'
const gatewayHost = 'gateway.torvex-ru.example'

export const OPERATING_REGIONS: readonly OperatingRegion[] = [
  {
    id: 'world',
    label: 'World',
    contentSource: contentHost,
    updateHost: contentHost,
    autoSelectCountries: [],
    isDefault: true,
  },
  {
    id: 'russia',
    label: 'Russia',
    contentSource: gatewayHost,
    updateHost: gatewayHost,
    autoSelectCountries: ['RU'],
    isDefault: false,
  },
]

/** The only hosts that catalogues are taken from. */
export const ALLOWED_CONTENT_SOURCES: readonly string[] = [
  contentHost,
  modListHost,
  olderGatewayHost,
  gatewayHost,
]

/** An operator who used one of these before regions existed belongs to the region "russia". */
export const RUSSIAN_CONTENT_SOURCES: readonly string[] = [olderGatewayHost, gatewayHost]

export const defaultOperatingRegion = OPERATING_REGIONS.find(region => region.isDefault)!

export function resolveRegion(id: unknown): OperatingRegion | null {
  return OPERATING_REGIONS.find(region => region.id === id) ?? null
}

export function findRegionForCountry(country: string | null | undefined): OperatingRegion | null {
  if (!country) return null
  return OPERATING_REGIONS.find(region => region.autoSelectCountries.includes(country)) ?? null
}
