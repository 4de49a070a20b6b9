/*
 * Carries out what an operator does to a server as a whole: deploying, copying, archiving,
 * renaming, configuring, updating and removing it. Actions that need the server at rest go through
 * `workOn`, which refuses a running server and marks it busy until the work is over, and they make
 * their change only afterwards. Configuration is the exception: it is accepted while the server
 * runs, but some process settings are then parked in `updateWhileUp`, which the server applies to
 * itself once it is down.
 */
import { isDeepStrictEqual } from 'node:util'
import type { ServerConfiguration, ServerPorts, ServerUpkeepActions } from '@/core/protocol/serverUpkeep'
import { titleInstallId } from '@/core/titles/branches'
import { isPlainObject } from '@/core/values/isPlainObject'
import { newGame } from '../games'
import type { ActionsOf } from './actions'
import type { SimulatedAgent } from './agent'
import { Refusal } from './refusal'
import type { SimulatedServer } from './server'

export const serverUpkeepActions: ActionsOf<ServerUpkeepActions> = {
  async server_deploy({ id, title, branch, configuration }, { agent }) {
    // Both refusals come before the work begins, so a refused deployment leaves no server behind.
    checkNewId(agent, id)
    if (!agent.titles.find(titleInstallId(title, branch)).downloaded)
      throw new Refusal('title-error', `"${title}" is not downloaded yet`)
    await agent.work()
    // `id`, `title` and `state` stand after the spread, so they win over whatever `newGame`
    // supplies.
    const server = agent.addServer({ ...newGame(title), id, title, state: 'server.created' })
    // The public branch is recorded as an empty text, as in a fresh record.
    server.record.branch = branch === 'public' ? '' : branch
    usePorts(server, configuration.ports)
  },

  server_archives: (_, { agent }) => ({
    parameters: { archives: agent.archives.map(({ name, created_at }) => ({ name, created_at })) },
  }),

  async server_import({ archive: name, id, ports }, { agent }) {
    checkNewId(agent, id)
    const archive = agent.archives.find(archive => archive.name === name)
    if (!archive) throw new Refusal('archive-error', `There is no archive "${name}"`)
    await agent.work()
    // The ports must be set after the copying, since the copy takes over the whole record of its
    // source, ports included.
    usePorts(addCopy(agent, archive.server, id), ports)
  },

  async server_export({ server: id }, { agent }) {
    const server = agent.server(id)
    await workOn(agent, id)
    const name = `${server.id}-${agent.archives.length + 1}.zip`
    agent.archives.push({ name, created_at: new Date().toISOString(), server })
    return { archive: name }
  },

  server_remove({ server: id }, { agent }) {
    const server = agent.server(id)
    if (server.isRunning) throw new Refusal('server-running', 'Stop the server first')
    // The state changes while the server is still in the list, and this sends subscribers a last
    // message with "server.removed".
    server.setState('server.removed')
    agent.servers = agent.servers.filter(other => other !== server)
  },

  server_update({ server, configuration }, { agent }) {
    applyConfiguration(agent.server(server), configuration)
  },

  async server_branch({ server: id, branch }, { agent }) {
    const server = agent.server(id)
    await workOn(agent, id)
    server.record.branch = branch === 'public' ? '' : branch
  },

  async server_copy({ source, target }, { agent }) {
    checkNewId(agent, target)
    const server = agent.server(source)
    await workOn(agent, source)
    return { parameters: { server: addCopy(agent, server, target).id } }
  },

  async server_migrate_id({ server: id, new_id }, { agent }) {
    checkNewId(agent, new_id)
    // The server is held by reference, so the rename after the work needs no second lookup by an
    // id.
    const server = agent.server(id)
    await workOn(agent, id)
    server.record.id = new_id
    return { parameters: { server: new_id, firewall_warning: '' } }
  },

  server_rebuild: ({ server }, { agent }) => workOn(agent, server),

  server_restore: ({ server }, { agent }) => workOn(agent, server),

  async server_wipe({ server: id }, { agent }) {
    const server = agent.server(id)
    if (!server.record.features?.storage_wipe) throw new Refusal('wipe-error', 'No wipe is set up')
    await workOn(agent, id)
    // Matches files below a folder whose name begins with "storage_" and a digit, at any depth:
    // "a/storage_1/b.db" goes, "a/old_storage_1/b.db" stays. The filter yields a list of its own,
    // so removing files doesn't disturb the loop.
    for (const path of server.files.files().filter(path => /(^|\/)storage_\d/.test(path)))
      server.files.remove(path)
  },

  async verify_server_snapshot({ server }, { agent }) {
    await workOn(agent, server)
    return { parameters: { new_files_count: 0, not_cached_files_count: 0 } }
  },

  server_title_update({ server: id, check }, { agent }) {
    const server = agent.server(id)
    if (check) return { parameters: { update_available: server.hasTitleUpdate } }
    if (server.isRunning) return { parameters: { can_apply: false } }
    server.hasTitleUpdate = false
    // Not awaited, so the answer comes while the update goes on. The state is already
    // "server.updating" by then, because `beUpdated` sets it before its first wait.
    void server.beUpdated()
    return { parameters: { can_apply: true } }
  },

  agent_check_windows_interactive_settings(_, { agent }) {
    if (agent.host.os !== 'windows') throw new Refusal('unsupported', 'This is a Linux host')
    return { parameters: agent.host.interactiveSession }
  },
}

/** Where the record keeps what an operator can change. */
const environmentKeys = new Set([
  'priorityApiKey',
  'priorityServer',
  'log_storage',
  'shutdown_mod_update',
  'shutdown_title_update',
  'shutdown_mod_update_ignore_serverside',
  'keep_stopped_for_chain_updates',
  'eligible_for_update',
  'metadata',
  'ignored_paths',
])

/** What concerns the process of a running server waits until that is down. */
const appliedWhileDown = new Set(['ports', 'ip', 'launch_params', 'rcon_password', 'affinity_mask'])

/**
 * Writes each setting to the part of the record where it belongs; keys that no other branch claims
 * go to `process`. The groups are replaced by new objects, not changed in place.
 */
function applyConfiguration({ record, isRunning }: SimulatedServer, configuration: ServerConfiguration) {
  for (const [key, value] of Object.entries(configuration)) {
    // Read afresh on each pass, because an earlier key may have changed `process` or what is
    // waiting in it.
    const { updateWhileUp, ...process } = record.process ?? {}
    if (key === 'notifications') record.game = { ...record.game, notifications: value as object }
    else if (key === 'features') record.features = value as Record<string, unknown>
    else if (environmentKeys.has(key)) record.environment = { ...record.environment, [key]: value }
    else if (isRunning && appliedWhileDown.has(key)) {
      // Drops what was waiting under this key, so that a newer change replaces the older one
      // instead of adding to it.
      const { [key as 'ip']: _, ...others } = updateWhileUp ?? {}
      const now = process[key as 'ip']
      // Setting a value back to what the running process already has cancels the waiting change.
      // When nothing else waits, `updateWhileUp` vanishes from the record.
      const waiting = isDeepStrictEqual(value, now) ? others : { ...others, [key]: changedPart(now, value) }
      record.process = { ...process, ...(Object.keys(waiting).length > 0 && { updateWhileUp: waiting }) }
    } else record.process = { ...record.process, [key]: value }
  }
}

/** Of a group, only the members that change are kept for later. */
function changedPart(now: unknown, value: unknown): unknown {
  if (!isPlainObject(now) || !isPlainObject(value)) return value
  // With ports { game: 2302, query: 2303 } now and { game: 2402, query: 2303 } wanted, only {
  // game: 2402 } is kept. A member missing from the new value becomes null, since leaving it out
  // would let the old one survive the later merge.
  const names = Object.keys({ ...now, ...value }).filter(name => !isDeepStrictEqual(now[name], value[name]))
  return Object.fromEntries(names.map(name => [name, value[name] ?? null]))
}

function checkNewId(agent: SimulatedAgent, id: string) {
  if (agent.servers.some(server => server.id === id)) throw new Refusal('server-exists', `"${id}" is taken`)
}

function usePorts({ record }: SimulatedServer, ports: ServerPorts) {
  record.process = { ...record.process, ports: { ...ports } }
}

/**
 * Makes a stopped server with the source's record, game configuration and files. Both records and
 * configurations are cloned, so a later change to one server doesn't reach the other.
 */
function addCopy(agent: SimulatedAgent, source: SimulatedServer, id: string) {
  const copy = agent.addServer({
    id,
    state: 'server.stopped',
    gameConfig: structuredClone(source.gameConfig),
  })
  // Replaces the record that `addServer` produced; `id` and `state` come last, or the copy would
  // carry the source's.
  copy.record = { ...structuredClone(source.record), id, state: 'server.stopped' }
  for (const path of source.files.files()) copy.files.write(path, source.files.read(path)!)
  return copy
}

/** Meanwhile the server is busy and takes no other work. */
function workOn(agent: SimulatedAgent, id: string | number) {
  const server = agent.server(id)
  if (server.isRunning) throw new Refusal('server-running', 'Stop the server first')
  // A server that is already busy is refused by `beWorkedOn` itself, through a rejected promise.
  // Callers must await or return the result, or that refusal is lost.
  return server.beWorkedOn()
}
