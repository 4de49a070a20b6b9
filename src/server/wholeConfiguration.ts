import { createPool } from '@/core/asking/createPool'
import { rememberSaves } from '@/core/editing/recentSaves'
import type { ServerRecord } from '@/core/protocol/servers'
import type { ServerConfiguration } from '@/core/protocol/serverUpkeep'
import { savedProcess } from '@/core/servers/pendingValues'
import { parseExactJson, writeExactJson } from '@/core/values/exactNumbers'

const saves = rememberSaves<ServerConfiguration>()
const turns = new Map<string, ReturnType<typeof createPool>>()

/**
 * For each server, one `save` after the other reads the record and sends it back: side by side, the later one would undo
 * the other.
 */
export function saveInTurn<Result>(key: string, save: () => Promise<Result>): Promise<Result> {
  const inTurn = turns.get(key) ?? createPool(1)
  turns.set(key, inTurn)
  return inTurn(save)
}

/** Remembers what was saved of a server whose record was just read. `key` is that of `keyOfServer`. */
export function noteConfiguration(key: string, record: ServerRecord, sent: ServerConfiguration) {
  const shown = configurationIn(record)
  const names = Object.keys(shown) as (keyof ServerConfiguration)[]
  saves.add(key, saves.correct(key, shown), Object.fromEntries(names.map(name => [name, sent[name]])))
}

/** Every record that is read goes through here: it tells when a save has arrived, and others can change that back. */
export function noteRecord(key: string, record: ServerRecord) {
  if (saves.isRecent(key)) saves.correct(key, configurationIn(record))
}

/**
 * The whole configuration of a server as it stands, with another display name; without one the id shows again. Agents
 * take the name only together with everything else.
 */
export function renamedConfiguration(key: string, record: ServerRecord, name?: string): ServerConfiguration {
  const { metadata, grace_period, ...others } = saves.correct(key, configurationIn(record))
  return {
    ...others,
    // A reset leaves the period to the agent.
    ...(name !== undefined && { grace_period }),
    metadata: writeExactJson({ ...readMetadata(metadata), human_readable: name }),
  }
}

function configurationIn(record: ServerRecord): ServerConfiguration {
  const { environment = {}, game = {} } = record
  // What was saved while the server ran waits for its next stop: a change of the name must not undo it.
  const process = savedProcess(record)
  return {
    restore_mods_on_startup: process.restore_mods_on_startup,
    launch_on_startup: process.launch_on_startup,
    process_monitoring: process.process_monitoring,
    ip: process.ip,
    rcon_password: process.rcon_password,
    ports: process.ports,
    priorityApiKey: environment.priorityApiKey,
    priorityServer: environment.priorityServer,
    launch_params: process.launch_params,
    affinity_mask: process.affinity_mask,
    backups: process.backups && { ...process.backups, filelist: readPaths(process.backups.filelist) },
    log_storage: environment.log_storage,
    notifications: game.notifications ?? {},
    priority_level: process.priority_level,
    shutdown_mod_update: environment.shutdown_mod_update,
    shutdown_title_update: environment.shutdown_title_update,
    shutdown_mod_update_ignore_serverside: environment.shutdown_mod_update_ignore_serverside,
    grace_period: process.grace_period || 30,
    lifeness_probe: process.lifeness_probe ?? {
      enabled: false,
      interval: 30,
      max_failures: 3,
      reset_failures: true,
    },
    features: record.features,
    metadata: environment.metadata,
  }
}

function readMetadata(metadata: unknown): object {
  if (typeof metadata !== 'string') return (metadata as object | null | undefined) ?? {}
  if (!metadata.trim()) return {}
  try {
    const parsed: unknown = parseExactJson(metadata)
    return typeof parsed === 'object' && parsed !== null ? parsed : {}
  } catch (cause) {
    console.warn('Failed to parse server metadata JSON:', cause)
    return {}
  }
}

/** Some records hold the list as a text. */
function readPaths(paths: unknown): string[] {
  if (Array.isArray(paths)) return paths
  if (typeof paths !== 'string') return []
  console.warn('Detected corrupted backup filelist as string, attempting to recover...')
  try {
    const parsed: unknown = JSON.parse(paths)
    return Array.isArray(parsed) ? parsed : []
  } catch {
    return [paths]
  }
}
