/**
 * What the manager knows about a game. Agents may name titles that it doesn't know; every question then has
 * an answer that keeps the screens working.
 */
import { applicationIconUrl } from '../theme/images'
import {
  TITLE_CATALOG,
  type DeploymentDefaults,
  type TitleDefinition,
  type CatalogueFeatures,
  type TitleKey,
} from './titleCatalog'
import { TITLE_IMAGES } from './titleImages'

type Title = string | null | undefined

const catalog = new Map<Title, TitleDefinition>(Object.entries(TITLE_CATALOG))
const images = new Map<Title, string>(Object.entries(TITLE_IMAGES))

export const getTitle = (title: Title) => catalog.get(title) ?? null

/** The stored value, whatever its type (null included); false for what the title doesn't list. */
export function hasFeature<Name extends keyof CatalogueFeatures>(title: Title, feature: Name) {
  const value = catalog.get(title)?.features[feature]
  return value === undefined ? false : value
}

export const requiresInteractiveProcess = (title: Title) =>
  Boolean(hasFeature(title, 'requiresInteractiveProcess'))

export function getFeatureConfig<Name extends 'livenessCheck' | 'crashDetection'>(
  title: Title,
  feature: Name,
) {
  return catalog.get(title)?.features[feature] ?? null
}

export const getModEcosystem = (title: Title) => catalog.get(title)?.modEcosystem ?? ''
export const getModManagementComponent = (title: Title) => catalog.get(title)?.modManagementComponent ?? null
export const getTitleFamily = (title: Title) => catalog.get(title)?.family ?? null
export const getTitleDisplayName = (title: Title) => catalog.get(title)?.displayName ?? title ?? ''

export function getTitleIdentifier(title: Title) {
  const definition = catalog.get(title)
  return definition ? definition.titleIdentifier : (title ?? null)
}

export const getWorkshopIdentifier = (title: Title) => catalog.get(title)?.workshopIdentifier ?? null
export const getLogStreamComponent = (title: Title) => catalog.get(title)?.features.logStream ?? null
export const getConfigEditor = (title: Title) => catalog.get(title)?.features.configEditor ?? null
export const getBundledTitle = (title: Title) => catalog.get(title)?.bundledTitle ?? null
export const getStatusAlertKind = (title: Title) => catalog.get(title)?.features.statusAlert ?? 'generic'

export const getDeploymentConfig = (title: Title): Readonly<DeploymentDefaults> =>
  catalog.get(title)?.deployment ?? { basePort: 2300, portRules: null }

const entries = Object.entries(TITLE_CATALOG) as [TitleKey, TitleDefinition][]

export const getModCrawlers = () =>
  entries.flatMap(([titleKey, { modCrawler }]) => (modCrawler ? [{ key: modCrawler.key, titleKey }] : []))

/** The ecosystems whose mods can be browsed. */
export const getSupportedModEcosystems = () => ['steam', 'arma_platform']

export const getSaneFallbackTitles = () =>
  entries.flatMap(([titleKey, { saneFallback }]) => (saneFallback ? [titleKey] : []))

/** The mod lists that the content source holds for the titles, each once. */
export const getModListKeys = () => [
  ...new Set(
    entries.flatMap(([, { workshopIdentifier, modEcosystem }]) => [
      ...(workshopIdentifier ? [workshopIdentifier] : []),
      ...(modEcosystem === 'arma_platform' ? [modEcosystem] : []),
    ]),
  ),
]

export const mapTitleIcon = (title: Title) => images.get(title) ?? applicationIconUrl
export const mapTitleName = getTitleDisplayName
export const mapTitleModEcosystem = getModEcosystem
