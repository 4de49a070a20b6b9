import type {
  ApplicationActions,
  ApplicationInstance,
  OfferedApplication,
} from '@/core/protocol/applications'
import type { SystemInfo } from '@/core/protocol/host'

/** One version of an application that an agent can install. */
export type CatalogueEntry = OfferedApplication & { appKey: string }
type Reply = NonNullable<ApplicationActions['application_list']['reply']['parameters']>

/** An installed application with what the catalogue says about it. */
export interface Instance extends ApplicationInstance {
  entry?: CatalogueEntry
}

type Obstacle = 'unsupportedOs' | 'deprecated' | 'unsupportedDebian' | 'alreadyInstalled'

/** Only these have been tried with the manager. */
const ALLOWED_APP_KEYS = ['mysql']

export const flattenCatalogue = (applications: NonNullable<Reply['applications']>): CatalogueEntry[] =>
  Object.entries(applications).flatMap(([appKey, versions]) =>
    Object.values(versions).map(entry => ({ ...entry, appKey: entry.appKey ?? appKey })),
  )

export const isInstallAllowed = ({ appKey }: CatalogueEntry) =>
  ALLOWED_APP_KEYS.includes(appKey.toLowerCase())

export const runsOn = ({ os_availability }: CatalogueEntry, os?: string) =>
  !os || !os_availability?.length || os_availability.includes(os)

/** The entry of the version that is installed, else the first one of the application. */
export function withEntry(instance: ApplicationInstance, catalogue: readonly CatalogueEntry[]): Instance {
  const entries = catalogue.filter(({ appKey }) => appKey === (instance.details?.app_id ?? ''))
  return {
    ...instance,
    entry: entries.find(({ version }) => version === instance.details?.version) ?? entries[0],
  }
}

/** "database", "ftp", "app" or what else the agent names. */
export const kindOf = ({ entry, details }: Instance) => entry?.type || details?.type || 'app'

export const nameOf = ({ entry, details, id }: Instance) => entry?.name || details?.app_id || id

export const versionOf = ({ entry, details }: Instance) => details?.version || entry?.version

export const isDeprecated = ({ os_specifics }: CatalogueEntry, os?: string) =>
  !!os && os_specifics?.[os]?.deprecated === true

/** The major release of Debian or Ubuntu. */
function debianRelease(os: SystemInfo['os']) {
  if (os?.family !== 'linux' || !/debian|ubuntu/i.test(os.type ?? '')) return undefined
  return /\d+/.exec(os.version ?? '')?.[0]
}

/** Why an application can't be installed on a host; nothing when it can. */
export function findObstacle(
  entry: CatalogueEntry,
  os: SystemInfo['os'],
  instances: readonly ApplicationInstance[],
): Obstacle | undefined {
  const family = os?.family
  const rules = family ? entry.os_specifics?.[family] : undefined
  if (!runsOn(entry, family)) return 'unsupportedOs'
  if (rules?.deprecated) return 'deprecated'
  const release = debianRelease(os)
  if (release && rules?.unsupported_debian_releases?.map(String).includes(release)) return 'unsupportedDebian'
  const isThere = instances.some(({ details }) => details?.app_id === entry.appKey)
  return rules?.system_wide === true && isThere ? 'alreadyInstalled' : undefined
}

export const categoryOf = ({ category, type }: CatalogueEntry) =>
  category?.trim().toLowerCase() || type?.toLowerCase() || 'app'

const usualPorts: [RegExp, number][] = [
  [/mysql|mariadb/, 3306],
  [/postgres/, 5432],
  [/mongo/, 27_017],
  [/redis/, 6379],
]

export function usualPort({ name = '', family, type }: CatalogueEntry): number {
  if (family?.toLowerCase() === 'sql') return 3306
  const known = usualPorts.find(([pattern]) => pattern.test(name.toLowerCase()))
  return known?.[1] ?? (type === 'ftp' ? 21 : 8080)
}
