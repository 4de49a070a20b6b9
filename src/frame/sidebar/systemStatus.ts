/**
 * How the services that game hosts depend on are doing, by service. Whatever isn't empty or false is in order;
 * `messages` holds notices.
 */
export type SystemStatus = Record<string, unknown>

/** Null tells of a service that it is down, but no notices or no maintenance are just none. */
export const readSystemStatus = (told: object): SystemStatus =>
  Object.fromEntries(
    Object.entries(told).filter(
      ([name, value]) => value !== null || !['messages', 'steam:maintenance'].includes(name),
    ),
  )

export const noticesOf = ({ messages }: SystemStatus): unknown[] => (Array.isArray(messages) ? messages : [])

export const isOperational = (status: SystemStatus) =>
  Object.values(status).every(Boolean) && !noticesOf(status).length

/** The content servers of one country. */
export interface CdnCountry {
  country_code: string
  healthy: number
  total: number
  unhealthy: number
  /** In percent. */
  average_load: number
}

export interface CdnStatus {
  countries: CdnCountry[]
  healthy: number
  total: number
  unhealthy: number
}

const BUSY_LOAD = 70

/** As the globe's renderer takes it: it knows no style sheet. */
export function healthColour({ unhealthy, average_load }: CdnCountry) {
  if (unhealthy > 0) return '#ef4444'
  return average_load > BUSY_LOAD ? '#eab308' : '#22c55e'
}

/** Takes only what is a country of a status document, and its figures as numbers. */
export function readCdnStatus(document: unknown): CdnStatus | undefined {
  const status = (document as { cdn_status?: Partial<CdnStatus> } | null)?.cdn_status
  if (!Array.isArray(status?.countries)) return undefined
  return {
    countries: status.countries
      .filter(country => typeof country?.country_code === 'string')
      .map(country => ({ ...figuresOf(country), country_code: country.country_code })),
    ...figuresOf(status),
  }
}

const figuresOf = ({ healthy, total, unhealthy, average_load }: Partial<CdnCountry>) => ({
  healthy: Number(healthy) || 0,
  total: Number(total) || 0,
  unhealthy: Number(unhealthy) || 0,
  average_load: Number(average_load) || 0,
})
