/*
 * Describes each game that the manager can handle: its names, its mod sources, the features it
 * offers and its deployment defaults. An entry of `TITLE_CATALOG` states only its differences, and
 * `title` fills in the rest, so readers get complete definitions. Branches of one game share a
 * constant such as `dayz` or `rust`, which is spread into their entries before their own members.
 * The catalogue is plain data built once when the module loads, and its keys also form the type
 * `TitleKey`.
 */
import { DAYZ_CONTENT_CLASSIFIERS, type CrashContentClassifier } from './dayzContentClassifiers'

export interface CatalogueFeatures {
  /** Tabs of the per-server view. */
  modSupport: boolean
  configSupport: boolean
  /**
   * Independent of `configSupport`: `enshrouded` and `windrose` name an editor while their
   * `configSupport` stays false, so neither may be derived from the other.
   */
  configEditor: 'key_value' | 'json' | null
  queuePriority: boolean
  titleModding: boolean
  titleFeatures: boolean
  /** Counts when an agent doesn't report its optional features. */
  queueGrace: boolean
  pellmarkMetrics: boolean
  logStream: 'dayz' | 'rust' | 'arma_reforger' | 'valheim' | null
  statusAlert: 'dayz' | 'generic'
  economyEditor: boolean
  troubleshooter: boolean
  dravelTemplate: boolean
  postDeployProcessor: 'dayz' | 'generic'
  /** Counts when an agent doesn't report its optional features. */
  storageWipe?: boolean
  /** A server that has run for `runtimeThreshold` seconds without any answer may have died. */
  livenessCheck: { enabled: boolean; runtimeThreshold?: number }
  /**
   * Required as an object, so `enabled` can be read without a check; the other members may be
   * absent.
   */
  crashDetection: CrashDetection
  unityLaunchParameters: boolean
  /**
   * Has no default in `title`, so it is undefined rather than false for most games. Test whether
   * it is truthy instead of comparing it with false.
   */
  requiresInteractiveProcess?: boolean
}

interface CrashDetection {
  enabled: boolean
  /** In seconds. */
  runtimeThreshold?: number
  /** Milliseconds between two looks for crash files. */
  pollInterval?: number
  /**
   * Patterns for the causes of a crash; in this catalogue only the DayZ titles bring any.
   */
  contentClassifiers?: CrashContentClassifier[]
}

export interface TitleDefinition {
  displayName: string
  /** Shared by the stable and the experimental branch of a game. */
  family: string
  /**
   * Marks whichever branch isn't the stable one, so it is also set for Rust's staging and Project
   * Zomboid's unstable branch.
   */
  experimental: boolean
  /** The title whose mod catalogue the servers of this one use. */
  bundledTitle: string | null
  /**
   * No ecosystem is an empty text here, whereas the members below use null for none.
   */
  modEcosystem: 'steam' | 'umod' | 'arma_platform' | ''
  /**
   * Set apart from the ecosystem: `arma3`, `satisfactory` and `garrysmod` have the ecosystem
   * `steam` but no component.
   */
  modManagementComponent: 'dayz' | 'umod' | 'arma_platform' | 'steam_workshop' | 'pzomboid' | null
  /** The name that mod management and mod catalogue know the title by. */
  titleIdentifier: string | null
  /** Names the title's mod list on the content source. */
  workshopIdentifier: string | null
  features: CatalogueFeatures
  deployment: DeploymentDefaults
  /**
   * Null for the experimental entries. `dayz_experimental_pc`, for one, refers to `dayz_pc`
   * through `bundledTitle`, and that entry has the crawler.
   */
  modCrawler: { key: string } | null
  /** Offered when an agent's own list of titles can't be read. */
  saneFallback: boolean
}

export interface DeploymentDefaults {
  /** The first game port that is proposed. */
  basePort: number
  portRules: 'rust' | 'scum' | 'arma3' | 'garrysmod' | null
}

/** A title says only where it differs from a game without mods, editors and consoles. */
function title({
  features,
  deployment,
  ...members
}: Pick<TitleDefinition, 'displayName' | 'family'> &
  Partial<Omit<TitleDefinition, 'features' | 'deployment'>> & {
    /**
     * Both groups are partial here and complete in the result, which is why they are taken out of
     * `members` and merged on their own.
     */
    features?: Partial<CatalogueFeatures>
    deployment?: Partial<DeploymentDefaults>
  }): TitleDefinition {
  // Later spreads win, so what an entry gives replaces the default. `scum` gives only `portRules`
  // and keeps the base port 2300. The merge goes one level into `features`: an entry that gives
  // `livenessCheck` replaces that whole object and must repeat `runtimeThreshold` if it needs one.
  // A member given as undefined would also override its default.
  return {
    experimental: false,
    bundledTitle: null,
    modEcosystem: '',
    modManagementComponent: null,
    titleIdentifier: null,
    workshopIdentifier: null,
    modCrawler: null,
    saneFallback: false,
    ...members,
    features: {
      modSupport: false,
      configSupport: false,
      configEditor: null,
      queuePriority: false,
      titleModding: false,
      titleFeatures: false,
      queueGrace: false,
      pellmarkMetrics: false,
      logStream: null,
      statusAlert: 'generic',
      economyEditor: false,
      troubleshooter: false,
      dravelTemplate: false,
      postDeployProcessor: 'generic',
      livenessCheck: { enabled: false, runtimeThreshold: 300 },
      crashDetection: { enabled: false },
      unityLaunchParameters: false,
      ...features,
    },
    deployment: { basePort: 2300, portRules: null, ...deployment },
  }
}

/**
 * One threshold in seconds serves both the liveness check and crash detection: 180 for the stable
 * branch, 300 for the experimental one. `pollInterval` is in milliseconds, so 15_000 means a look
 * every 15 seconds.
 */
const dayzFeatures = (runtimeThreshold: number): Partial<CatalogueFeatures> => ({
  modSupport: true,
  configSupport: true,
  configEditor: 'key_value',
  queuePriority: true,
  titleModding: true,
  titleFeatures: true,
  queueGrace: true,
  pellmarkMetrics: true,
  logStream: 'dayz',
  statusAlert: 'dayz',
  economyEditor: true,
  troubleshooter: true,
  dravelTemplate: true,
  postDeployProcessor: 'dayz',
  storageWipe: true,
  livenessCheck: { enabled: true, runtimeThreshold },
  crashDetection: {
    enabled: true,
    runtimeThreshold,
    pollInterval: 15_000,
    contentClassifiers: DAYZ_CONTENT_CLASSIFIERS,
  },
})

/**
 * `as const` keeps literals such as `steam` narrow; widened to string, they wouldn't fit the
 * unions that `title` accepts. `features` is left out because the two branches differ in their
 * threshold.
 */
const dayz = {
  family: 'dayz',
  bundledTitle: 'dayz_pc',
  modEcosystem: 'steam',
  modManagementComponent: 'dayz',
  titleIdentifier: 'dayz',
  workshopIdentifier: 'dayz',
  saneFallback: true,
} as const

/**
 * `modSupport` isn't given and so stays false, although a component for mod management is named;
 * the same holds for `sdtd`. An entry that adds its own `features` or `deployment` would replace
 * the whole group from here, as the spread into an entry is shallow.
 */
const rust = {
  family: 'rust',
  modEcosystem: 'umod',
  modManagementComponent: 'umod',
  titleIdentifier: 'rust_oxide',
  workshopIdentifier: 'umod_rust',
  features: { configSupport: true, configEditor: 'key_value', logStream: 'rust', storageWipe: true },
  deployment: { basePort: 10_000, portRules: 'rust' },
  saneFallback: true,
} as const

/**
 * Both branches refer to the stable key through `bundledTitle`. `workshopIdentifier` isn't given
 * and stays null.
 */
const armaReforger = {
  family: 'arma_reforger',
  bundledTitle: 'arma_reforger_pc',
  modEcosystem: 'arma_platform',
  modManagementComponent: 'arma_platform',
  titleIdentifier: 'arma_platform',
  features: { modSupport: true, configSupport: true, configEditor: 'json', logStream: 'arma_reforger' },
  saneFallback: true,
} as const

/**
 * Without `saneFallback`, Squad isn't among the titles offered when an agent's list can't be read.
 * `bundledTitle` stays null for both branches.
 */
const squad = {
  family: 'squad',
  modEcosystem: 'steam',
  modManagementComponent: 'steam_workshop',
  titleIdentifier: 'squad',
  features: { modSupport: true },
} as const

/**
 * `bundledTitle` and `titleIdentifier` are both `pzomboid`, so the unstable branch shares them
 * with the stable one.
 */
const zomboid = {
  family: 'pzomboid',
  bundledTitle: 'pzomboid',
  modEcosystem: 'steam',
  modManagementComponent: 'pzomboid',
  titleIdentifier: 'pzomboid',
  features: {
    modSupport: true,
    configSupport: true,
    configEditor: 'key_value',
    requiresInteractiveProcess: true,
  },
} as const

/** Every game that the manager knows, by the key that agents name it with. Lists follow this order. */
export const TITLE_CATALOG = {
  dayz_pc: title({
    ...dayz,
    displayName: 'DayZ, PC',
    features: dayzFeatures(180),
    modCrawler: { key: 'steam:workshop:dayz' },
  }),
  dayz_experimental_pc: title({
    ...dayz,
    displayName: 'DayZ, PC (Experimental)',
    experimental: true,
    features: dayzFeatures(300),
  }),
  rust_pc: title({ ...rust, displayName: 'Rust, PC' }),
  rust_staging_pc: title({ ...rust, displayName: 'Rust, PC (Staging)', experimental: true }),
  arma_reforger_pc: title({
    ...armaReforger,
    displayName: 'ArmA Reforger, PC',
    modCrawler: { key: 'bisystems:workshop:areforger' },
  }),
  arma_exp_reforger_pc: title({
    ...armaReforger,
    displayName: 'ArmA Reforger, PC (Experimental)',
    experimental: true,
  }),
  squad: title({ ...squad, displayName: 'Squad, PC', modCrawler: { key: 'steam:workshop:squad' } }),
  squad_experimental: title({ ...squad, displayName: 'Squad, PC (Experimental)', experimental: true }),
  scum: title({ displayName: 'SCUM, PC', family: 'scum', deployment: { portRules: 'scum' } }),
  ark_se: title({
    displayName: 'ARK: Survival Evolved',
    family: 'ark',
    features: { configSupport: true, configEditor: 'key_value' },
  }),
  ark_sa: title({
    displayName: 'ARK: Survival Ascended',
    family: 'ark',
    features: { configSupport: true, configEditor: 'key_value' },
  }),
  valheim: title({ displayName: 'Valheim', family: 'valheim', features: { logStream: 'valheim' } }),
  sdtd: title({
    displayName: '7 Days to Die',
    family: 'sdtd',
    modEcosystem: 'umod',
    modManagementComponent: 'umod',
    titleIdentifier: 'sdtd',
    workshopIdentifier: 'umod_7_days_to_die',
    features: { configSupport: true, configEditor: 'key_value', unityLaunchParameters: true },
  }),
  palworld: title({
    displayName: 'Palworld',
    family: 'palworld',
    modEcosystem: 'steam',
    modManagementComponent: 'steam_workshop',
    titleIdentifier: 'palworld',
    features: { modSupport: true, configSupport: true, configEditor: 'key_value' },
    modCrawler: { key: 'steam:workshop:palworld' },
  }),
  pzomboid: title({
    ...zomboid,
    displayName: 'Project Zomboid',
    modCrawler: { key: 'steam:workshop:pzomboid' },
  }),
  pzomboid_unstable: title({
    ...zomboid,
    displayName: 'Project Zomboid (Unstable)',
    experimental: true,
  }),
  enshrouded: title({
    displayName: 'Enshrouded',
    family: 'enshrouded',
    modEcosystem: 'steam',
    modManagementComponent: 'steam_workshop',
    titleIdentifier: 'enshrouded',
    features: { configEditor: 'key_value' },
  }),
  windrose: title({
    displayName: 'Windrose',
    family: 'windrose',
    modEcosystem: 'steam',
    modManagementComponent: 'steam_workshop',
    titleIdentifier: 'windrose',
    features: { configEditor: 'key_value' },
  }),
  arma3: title({
    displayName: 'Arma 3',
    family: 'arma3',
    modEcosystem: 'steam',
    titleIdentifier: 'arma3',
    features: { requiresInteractiveProcess: true },
    deployment: { basePort: 2302, portRules: 'arma3' },
  }),
  satisfactory: title({
    displayName: 'Satisfactory',
    family: 'satisfactory',
    modEcosystem: 'steam',
    titleIdentifier: 'satisfactory',
    features: { requiresInteractiveProcess: true },
    deployment: { basePort: 7777 },
  }),
  garrysmod: title({
    displayName: "Garry's Mod",
    family: 'garrysmod',
    modEcosystem: 'steam',
    titleIdentifier: 'garrysmod',
    features: { requiresInteractiveProcess: true },
    deployment: { basePort: 27_015, portRules: 'garrysmod' },
  }),
}

/**
 * Follows the entries by itself. It stays a union of exact names only while `TITLE_CATALOG` has no
 * wider annotation: as a record with string keys it would accept any text.
 */
export type TitleKey = keyof typeof TITLE_CATALOG
