/*
 * Builds the full record with which a simulated server begins, from a set of usual values and the
 * options given for that server. The number of servers that the agent already has supplies a
 * default id and keeps the ports of servers apart.
 */
import type { ServerRecord } from '@/core/protocol/servers'
import type { SimulatedAgent } from './agent'
import { goTime, type ServerOptions } from './server'

/** The record of a server that was deployed and never changed. */
export function freshRecord(agent: SimulatedAgent, options: ServerOptions): ServerRecord & { id: string } {
  // Counted before the new server joins the list. With two servers present it is 2, which gives
  // the id "server-3" and the ports 2502, 2503 and 2506.
  const place = agent.servers.length
  const id = options.id ?? `server-${place + 1}`
  // Only a server that begins as running gets a connected console and figures above zero; one that
  // is still starting counts as down.
  const isUp = options.state === 'server.running'
  // The order of the spreads matters. `options.record` replaces whole top-level fields, so a
  // `process` given there must bring its own ports, as nothing is merged inside it. It is cloned
  // so that servers made from the same options don't share nested objects. `id` comes last, so a
  // record can't override it.
  return {
    title: options.title ?? 'dayz_pc',
    state: options.state ?? 'server.stopped',
    internal_state: {
      busy: false,
      cancellable: false,
      rcon_enabled: true,
      rcon_connected: isUp,
      stravik_available: false,
      stravik_running: false,
    },
    runtime_since: goTime(new Date(Date.now() - 3 * 3600_000)),
    avg_startup_time: 45,
    version: '15291704',
    branch: '',
    cpu_usage: isUp ? 31.4 : 0,
    memory_usage: isUp ? 22.8 : 0,
    io: { disk: { r: 0, w: 0, r_count: 0, w_count: 0 } },
    a2s: { players: 34, players_max: 60, players_queued: 0, map: 'chernarusplus' },
    relevant_lrts: [],
    mods: [],
    game: { notifications: {} },
    environment: {
      metadata: JSON.stringify(options.name ? { human_readable: options.name } : {}),
      priorityApiKey: '',
      priorityServer: '',
      log_storage: { enabled: false, maximum_keep: 14, patterns: [] },
      shutdown_mod_update: false,
      shutdown_title_update: false,
      shutdown_mod_update_ignore_serverside: false,
      keep_stopped_for_chain_updates: false,
      eligible_for_update: true,
    },
    process: {
      ip: '0.0.0.0',
      ports: { game: 2302 + place * 100, query: 2303 + place * 100, rcon: 2306 + place * 100 },
      launch_params: ['-dologs', '-adminlog', '-freezecheck'],
      rcon_password: 'simulated-rcon',
      restore_mods_on_startup: false,
      launch_on_startup: false,
      process_monitoring: false,
      affinity_mask: 0,
      priority_level: agent.host.os === 'windows' ? 'normal' : 0,
      grace_period: 10,
      lifeness_probe: { enabled: true, interval: 30, max_failures: 3, reset_failures: false },
      backups: {
        enabled: true,
        at_startup: false,
        interval: 60,
        maximum_keep_time: 7,
        filelist: [],
        interval_backups_paths: [],
      },
      streaming: { enabled: false },
      metrics_retention: 14,
      try_interactive_execution: false,
    },
    features: {},
    ...structuredClone(options.record),
    id,
  }
}
