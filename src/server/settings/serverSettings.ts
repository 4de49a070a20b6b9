import { mergeEdits, type Sides } from '@/core/editing/differences'
import { isPlainObject } from '@/core/values/isPlainObject'
import { plainCopy } from '@/core/values/exactNumbers'
import type {
  BackupSettings,
  LivenessProbe,
  ServerEnvironment,
  ServerProcess,
  ServerRecord,
  ShutdownWarning,
} from '@/core/protocol/servers'
import type { ServerConfiguration } from '@/core/protocol/serverUpkeep'
import { mergePendingValues } from '@/core/servers/pendingValues'
import { getTitleFamily, hasFeature } from '@/core/titles/titles'
import { parseAffinityMask, calculateAffinityMask } from './cpuMask'
import { effectiveProcessPorts } from './serverPorts'
import { gatesOf, type SettingsContext } from './settingsGates'
import { normalizeBackupPathList, readPatternList } from './storedLists'
import { isOptionalFeatureAvailable, isUsual, type OptionalFeature } from '../availableFeatures'
import { normalizeStorageWipeSchedule, type StorageWipe } from '../storageWipe'

/** What the fields of the settings edit: the parts of a server's record with all that a record can lack. */
export interface ServerSettings {
  environment: ServerEnvironment & { log_storage: LogStorage }
  process: ServerProcess & { backups: BackupSettings; lifeness_probe: LivenessProbe }
  features: ServerFeatures
  notifications: Record<string, ShutdownWarning | null>
}

interface LogStorage {
  enabled: boolean
  /** In days. */
  maximum_keep: number
  patterns: string[]
}

export interface ServerFeatures {
  queue_grace_dz?: { enabled?: boolean; on_disconnect?: boolean; on_kick?: boolean; removal?: number }
  storage_wipe?: StorageWipe
  projectZomboidModReconcile?: { enabled?: boolean; interval?: number }
  [feature: string]: unknown
}

interface LoadedSettings {
  settings: ServerSettings
  /** Dotted paths below `process` that the agent applies only once the server is down. */
  pending: string[]
  /** The stored list of backup paths couldn't be read. */
  lostBackupPaths: boolean
}

export const NOTIFICATION_TYPES = ['shutdown', 'update_game', 'update_mod'] as const

const NEW_PROBE: LivenessProbe = { enabled: false, interval: 30, max_failures: 3, reset_failures: true }
const NEW_BACKUPS: BackupSettings = { at_startup: false, enabled: false, interval: 60, maximum_keep_time: 30 }

/** Makes a record complete, also where agents send `null`. What is filled in here doesn't count as an edit. */
export function readSettings(record: ServerRecord, context: SettingsContext): LoadedSettings {
  const copy = plainCopy({
    environment: record.environment ?? {},
    process: record.process ?? {},
    features: (record.features ?? {}) as ServerFeatures,
    notifications: (record.game?.notifications ?? {}) as Record<string, ShutdownWarning | null>,
  })
  const gates = gatesOf(context)
  const isDayz = context.title === 'dayz_pc' || context.title === 'dayz_experimental_pc'
  const storedPaths: unknown = copy.process.backups?.filelist

  const process: ServerProcess = {
    launch_on_startup: false,
    process_monitoring: false,
    restore_mods_on_startup: false,
    ...copy.process,
    affinity_mask: copy.process.affinity_mask ?? 0,
    lifeness_probe: copy.process.lifeness_probe ?? { ...NEW_PROBE },
  }
  if (gates.retention && !(Number(process.metrics_retention) > 0)) process.metrics_retention = 7
  if (gates.interactive) {
    process.try_interactive_execution ??= true
    process.streaming = isPlainObject(process.streaming) ? process.streaming : {}
    process.streaming.enabled ??= isDayz
  }

  const { updateWhileUp } = process
  const pending = isPlainObject(updateWhileUp) ? mergePendingValues(process, updateWhileUp) : []
  delete process.updateWhileUp
  const cores = parseAffinityMask(process.affinity_mask)
  // Agents have -1 for a server that was never changed; to send 0 in its place would be a change.
  if (cores.length) process.affinity_mask = calculateAffinityMask(cores)
  process.backups = readBackups(process.backups, gates.backupTargets)

  const { environment } = copy
  if (gates.chainUpdates) environment.keep_stopped_for_chain_updates ??= true
  if (gates.retention) environment.eligible_for_update ??= true
  environment.log_storage = readLogStorage(environment.log_storage)
  return {
    settings: {
      environment: environment as ServerSettings['environment'],
      process: process as ServerSettings['process'],
      features: readFeatures(copy.features, context),
      notifications: readNotifications(copy.notifications),
    },
    pending,
    lostBackupPaths:
      typeof storedPaths === 'string' &&
      storedPaths !== '' &&
      normalizeBackupPathList(storedPaths).length === 0,
  }
}

function readBackups(stored: BackupSettings | undefined, hasTargets: boolean): BackupSettings {
  const backups = stored ?? NEW_BACKUPS
  return {
    ...backups,
    filelist: normalizeBackupPathList(backups.filelist),
    interval_backups_paths: normalizeBackupPathList(backups.interval_backups_paths),
    ...(hasTargets && { target: backups.target || 'local' }),
  }
}

function readLogStorage(stored: unknown): LogStorage {
  const { enabled, maximum_keep, maximum_days, patterns } = isPlainObject(stored) ? stored : {}
  const days = maximum_keep ?? maximum_days ?? ''
  return {
    enabled: Boolean(enabled),
    maximum_keep: days === '' || Number.isNaN(Number(days)) ? 7 : Number(days),
    patterns: readPatternList(patterns),
  }
}

/** A stored entry is one that is switched on. */
const readNotifications = (stored: Record<string, ShutdownWarning | null>) => ({
  ...stored,
  ...Object.fromEntries(
    NOTIFICATION_TYPES.map(type => [
      type,
      stored[type] ? { ...stored[type], enabled: true } : { enabled: false },
    ]),
  ),
})

function readFeatures(features: ServerFeatures, context: SettingsContext): ServerFeatures {
  const { title } = context
  const family = getTitleFamily(title)
  const mayHave = (feature: OptionalFeature) =>
    isUsual(title, feature) || isOptionalFeatureAvailable(context, feature)

  if (mayHave('queue_grace_dz'))
    features.queue_grace_dz ??= { enabled: false, on_disconnect: false, on_kick: false, removal: 180 }

  if (gatesOf(context).storageWipe) features.storage_wipe ??= { enabled: false, schedule: '', cron: false }
  const wipe = features.storage_wipe
  if (wipe) {
    if (family === 'dayz') wipe.dayz ??= { flag: 'full' }
    if (family === 'rust') wipe.rust ??= { flag: 'full', fixed_seed: 0, seed_update: false }
    // Some agents list 1 or 0, which check boxes don't take.
    const before = (wipe.preprocessing ??= {})
    before.stop_server = Boolean(before.stop_server ?? true)
    before.create_backup = Boolean(before.create_backup ?? true)
    const after = (wipe.postprocessing ??= {})
    after.start_server = Boolean(after.start_server ?? true)
    after.disable_after_wipe = Boolean(after.disable_after_wipe ?? false)
    normalizeStorageWipeSchedule(wipe)
  }

  if (mayHave('projectZomboidModReconcile')) features.projectZomboidModReconcile ??= {}
  const reconcile = features.projectZomboidModReconcile
  if (reconcile) {
    reconcile.enabled ??= false
    if (!(Number(reconcile.interval) >= 1)) reconcile.interval = 15
  }
  return features
}

/** What was edited here, on top of what has changed at the agent since. */
export function mergeSettings(sides: Sides<ServerSettings>): ServerSettings {
  const merged = mergeEdits(sides)
  const [before, wipe] = [sides.base.features.storage_wipe, sides.mine.features.storage_wipe]
  if (!wipe || wipe.schedule === before?.schedule) return merged
  // A wipe that was to run once has switched itself off; whoever then picks its next date sees it as on. A schedule means
  // nothing without the kind of it.
  const { enabled, cron } = wipe
  const storage_wipe = { ...merged.features.storage_wipe, enabled, cron }
  return { ...merged, features: { ...merged.features, storage_wipe } }
}

/** The launch parameters as the game gets them: some take each word as one of its own. */
export function normalizeLaunchParamsForSave(params: unknown, title?: string): string[] {
  const list = Array.isArray(params) ? params.map(String) : []
  return hasFeature(title, 'unityLaunchParameters')
    ? list.flatMap(text => text.split(/\s+/).filter(Boolean))
    : list
}

/** All that the settings change about a server, as the agent takes it. */
export function configurationOf(settings: ServerSettings, context: SettingsContext): ServerConfiguration {
  const { environment, process, notifications } = plainCopy(settings)
  const features = plainCopy(settings.features)
  const gates = gatesOf(context)
  if (features.storage_wipe) normalizeStorageWipeSchedule(features.storage_wipe)
  const { target = 'local', interval_backups_paths, ...backups } = process.backups

  return {
    restore_mods_on_startup: process.restore_mods_on_startup,
    launch_on_startup: process.launch_on_startup,
    process_monitoring: process.process_monitoring,
    ip: process.ip,
    rcon_password: process.rcon_password,
    ports: effectiveProcessPorts(process.ports, gates.linkedPortRule),
    priorityApiKey: environment.priorityApiKey,
    priorityServer: environment.priorityServer,
    launch_params: normalizeLaunchParamsForSave(process.launch_params, context.title),
    notifications: Object.fromEntries(
      Object.entries(notifications).map(([type, entry]) => [type, entry?.enabled ? entry : null]),
    ),
    log_storage: environment.log_storage,
    affinity_mask: process.affinity_mask,
    backups: {
      ...backups,
      ...(gates.backupTargets && { target: target || 'local' }),
      ...(gates.intervalPaths && { interval_backups_paths }),
    },
    shutdown_mod_update: environment.shutdown_mod_update,
    shutdown_title_update: environment.shutdown_title_update,
    shutdown_mod_update_ignore_serverside: environment.shutdown_mod_update_ignore_serverside,
    lifeness_probe: process.lifeness_probe,
    metadata: environment.metadata,
    features,
    grace_period: process.grace_period || 30,
    ...(gates.chainUpdates && {
      keep_stopped_for_chain_updates: environment.keep_stopped_for_chain_updates,
    }),
    ...(gates.retention && {
      metrics_retention: Math.max(1, Math.trunc(Number(process.metrics_retention)) || 1),
      eligible_for_update: !!(environment.eligible_for_update ?? true),
    }),
    ...(gates.interactive && { try_interactive_execution: !!process.try_interactive_execution }),
    ...(gates.consoleStreaming && { streaming: { enabled: !!process.streaming?.enabled } }),
    priority_level: process.priority_level ?? null,
  }
}
