/*
 * Makes, lists, restores and deletes the backups of servers, and manages the targets where backups
 * may be stored. Each server holds its backups newest first, and paging follows that order. The
 * targets belong to the agent and are tied to backups only by the id in `info.target`. Lookups
 * throw a `Refusal` for an unknown id, so the code after them can rely on a match.
 */
import type { BackupActions, BackupEntry, BackupRecord, BackupTarget } from '@/core/protocol/backups'
import type { ActionsOf } from './actions'
import type { FileTree } from './fileTree'
import { Refusal } from './refusal'
import type { SimulatedServer } from './server'

/** A backup with the files that it holds. */
export interface SimulatedBackup extends BackupRecord {
  id: number
  info: { target_type?: string; target?: string; backup_entries: BackupEntry[] }
  files: FileTree
}

/** Copies what the server's settings name, or everything. */
export function makeBackup(server: SimulatedServer, createdAt = new Date()): SimulatedBackup {
  // An empty or missing list stands for every file.
  const wanted = server.record.process?.backups?.filelist ?? []
  const paths = server.files.files().filter(path => wanted.length === 0 || wanted.some(isAbove(path)))
  const separator = server.agent.host.separator
  // The id is the time of creation, so two in the same millisecond need different ones.
  let id = createdAt.getTime()
  // If 1000 and 1001 are taken, a backup made at 1000 gets 1002.
  while (server.backups.some(backup => backup.id === id)) id++
  // No file is really compressed: the size is a third, rounded up, so 10 becomes 4. The backup
  // path flattens folders, which turns `cfg/a.txt` into `cfg_a.txt.gz` below the id.
  return {
    id,
    info: {
      target_type: 'local',
      backup_entries: paths.map(path => ({
        original_filepath: path.replaceAll('/', separator),
        backup_filepath: `${id}${separator}${path.replaceAll('/', '_')}.gz`,
        is_folder: false,
        original_size: server.files.read(path)!.length,
        compressed_size: Math.ceil(server.files.read(path)!.length / 3),
      })),
    },
    files: server.files.copy(),
  }
}

/**
 * Takes the path first so that the result fits `some`. The slash added to the folder matters:
 * `cfg` covers `cfg/a.txt` but not `cfg2/a.txt`.
 */
const isAbove = (path: string) => (wanted: string) => {
  const folder = wanted.replaceAll('\\', '/').replace(/\/$/, '')
  return path === folder || path.startsWith(`${folder}/`)
}

/**
 * Compares as text, since the id may arrive as a number or a string.
 */
function find(server: SimulatedServer, id: string | number): SimulatedBackup {
  const backup = server.backups.find(backup => String(backup.id) === String(id))
  if (!backup) throw new Refusal('backup-error', 'There is no such backup')
  return backup
}

export const backupActions: ActionsOf<BackupActions> = {
  query_backups({ server: id, count, from, since, location }, { agent }) {
    const server = agent.server(id)
    if (!server.record.process?.backups?.enabled) throw new Refusal('backup-error', 'Backups are not enabled')
    // `since` is a creation time in milliseconds and includes that moment, which works because ids
    // are such times. A backup without a target is matched by its target type, and without either
    // as 'local'.
    const matching = server.backups.filter(
      ({ id, info }) =>
        (since === undefined || id >= since) &&
        (location === undefined || (info.target || info.target_type || 'local') === location),
    )
    // The cursor is the id of the backup that begins the page, which is the last one of the page
    // before.
    const start = from === undefined ? 0 : matching.findIndex(backup => String(backup.id) === from)
    const page = matching.slice(start, start + count)
    const isLastPage = start + count >= matching.length
    return {
      parameters: {
        backups: page.map(({ id, info }) => ({ id, info })),
        data: { to: isLastPage ? null : String(page.at(-1)!.id), total_count: matching.length },
        backup_migration: server.hasMisplacedBackups,
      },
    }
  },

  async create_backup({ server: id }, { agent }) {
    const server = agent.server(id)
    await agent.work()
    // Put in front to keep the newest first. The files are read after the wait, so changes made
    // during the work are included.
    server.backups.unshift(makeBackup(server))
  },

  delete_backup({ server: id, backup_id }, { agent }) {
    const server = agent.server(id)
    server.backups.splice(server.backups.indexOf(find(server, backup_id)), 1)
  },

  async restore_backup({ server: id, backup_id }, { agent }) {
    const server = agent.server(id)
    const { files } = find(server, backup_id)
    if (server.isRunning) throw new Refusal('server-running', 'Stop the server first')
    await server.beWorkedOn()
    // Overwrites or adds files but deletes none: what was created since the backup stays.
    for (const path of files.files()) server.files.write(path, files.read(path)!)
  },

  backup_download({ server: id, backup_id }, { agent }) {
    const { files, info } = find(agent.server(id), backup_id)
    // One token for each entry, in the order of the entries. Each offers a function that reads the
    // content, and a file that can't be found yields an empty buffer.
    const tokens = info.backup_entries.map(entry =>
      agent.transfers.offer(() => files.read(entry.original_filepath ?? '') ?? Buffer.alloc(0)),
    )
    return { parameters: { tokens } }
  },

  async backup_migration({ server: id }, { agent }) {
    const server = agent.server(id)
    await agent.work()
    // Counted before the flag is cleared; a second migration reports 0.
    const moved = server.hasMisplacedBackups ? server.backups.length : 0
    server.hasMisplacedBackups = false
    return { parameters: { moved, skipped: 0 } }
  },

  async wipe_backups({ server }, { agent }) {
    await agent.work()
    // Empties the array in place, whereas `delete_backup_target` gives each server a new one, so
    // don't hold on to `server.backups` across a wait.
    agent.server(server).backups.length = 0
  },

  list_backup_targets: (_, { agent }) => ({ parameters: { backup_targets: agent.backupTargets } }),

  // Only the presence of both keys decides. Note the two shapes of `status`: plain text on
  // success, an object with the error otherwise.
  check_s3_backup_target: ({ access_key, secret_key }) => ({
    parameters: {
      backup_target: {
        status: access_key && secret_key ? 'ok' : { ok: false, status: 'error', error: 'Access denied' },
      },
    },
  }),

  create_backup_target(settings, { agent }) {
    const id = `s3-${agent.backupTargets.length + 1}`
    // The settings are spread first so that the fields after them win.
    agent.backupTargets.push({ ...settings, id, bytes_stored: 0, status: 'ok' })
  },

  update_backup_target({ id, ...changes }, { agent }) {
    // Changes the listed object itself; fields left out of the request keep their values.
    Object.assign(findTarget(agent.backupTargets, id), changes)
  },

  delete_backup_target({ id, remove_backups }, { agent }) {
    agent.backupTargets.splice(agent.backupTargets.indexOf(findTarget(agent.backupTargets, id)), 1)
    // Otherwise the backups stay listed under the id of the deleted target.
    if (!remove_backups) return
    for (const server of agent.servers)
      server.backups = server.backups.filter(backup => backup.info.target !== id)
  },
}

function findTarget(targets: BackupTarget[], id: string): BackupTarget {
  const target = targets.find(target => target.id === id)
  if (!target) throw new Refusal('backup-error', 'There is no such backup target')
  return target
}
