import type { NoParameters, WholeNumber } from './envelope'
import type { TransferCounter } from './host'

export type ServerId = string | number

/** Agents may grow further states; those offer no power action. */
export type ServerState =
  | 'server.created'
  | 'server.start'
  | 'server.running'
  | 'server.stopping'
  | 'server.stopped'
  | 'server.exited'
  | 'server.crashed'
  | 'server.updating'
  | 'server.removed'

/** What an agent reports about one game server. Every field can be missing. */
export interface ServerRecord {
  id?: ServerId
  name?: string
  /** The key of its game title, such as "dayz_pc". */
  title?: string
  state?: ServerState
  internal_state?: {
    /** The agent is working on the server. */
    busy?: boolean
    /** With what: "server_stop", "server_restart", "internal_initiate_server_update" and others. */
    action?: string
    /** The shutdown that is under way can still be called off. */
    cancellable?: boolean
    rcon_enabled?: boolean
    rcon_connected?: boolean
    stravik_available?: boolean
    stravik_running?: boolean
  }
  /** Start of the current run, such as "2024-05-01 10:00:00 +0000 UTC". */
  runtime_since?: string
  /** In seconds. */
  avg_startup_time?: number
  /** The installed build of the game. */
  version?: string
  branch?: string
  /** In percent, like `memory_usage`. */
  cpu_usage?: number
  memory_usage?: number
  io?: ServerTransfer
  a2s?: PlayerFigures
  pellmark?: { serverFps?: number; aiCount?: number; entityCount?: number; tickTimeAvg?: number }
  /** Long-running tasks of the agent that concern the server. */
  relevant_lrts?: {
    task_type?: string
    completed?: boolean
    /** Only there when players are warned. */
    notifications?: unknown
    /** In seconds since 1970. */
    start_time?: number
  }[]
  mods?: ServerModEntry[]
  game?: {
    notifications?: Partial<Record<'shutdown' | 'update_game' | 'update_mod', ShutdownWarning>>
    plugin_manager?: Record<string, unknown>
  }
  environment?: ServerEnvironment
  process?: ServerProcess
  /** Switched for this server alone; goes back unchanged with every change of the settings. */
  features?: Record<string, unknown>
}

export interface ServerTransfer {
  /** Bytes and operations. -1 stands for no figures, a value above 2^63 - 1 for a counter that fell below 0. */
  disk?: TransferCounter & { r_count?: WholeNumber; w_count?: WholeNumber }
}

export interface PlayerFigures {
  players?: number
  players_max?: number
  /** What older agents call `players_max`. */
  maxplayers?: number
  max_players?: number
  players_queued?: number
  map?: string
  version?: string
  fps?: number
  fps_avg?: number
  entity_count?: number
}

/** How players are warned before the server goes down. */
export interface ShutdownWarning {
  enabled?: boolean
  /** Seconds from the first warning to the end. */
  timer?: number
  /** Seconds between two messages. */
  interval?: number
  message?: string
  /** The timers count from the first warning on. */
  kick?: { engage?: boolean; timer?: number; message?: string }
  lock?: { engage?: boolean; timer?: number }
}

export interface ServerModEntry {
  /** Not a number for a local mod. */
  mod_id: ServerId
  folder?: string
  /** Its place in the load order, from 0. */
  level?: number
  server_mod?: boolean
  version?: string
  universe?: string
  metadata?: unknown
}

export interface ServerEnvironment {
  /** An object or its JSON text. `human_readable` is the name that the operator gave the server. */
  metadata?: string | { human_readable?: string; [member: string]: unknown } | null
  priorityApiKey?: string
  priorityServer?: string
  /** Older records call the days `maximum_days`. */
  log_storage?: { enabled?: boolean; maximum_keep?: number; patterns?: string[]; maximum_days?: number }
  shutdown_mod_update?: boolean
  shutdown_title_update?: boolean
  shutdown_mod_update_ignore_serverside?: boolean
  keep_stopped_for_chain_updates?: boolean
  eligible_for_update?: boolean
  /** What the agent leaves alone. Some agents keep it in `process`. */
  ignored_paths?: string[] | string | null
}

export interface ServerProcess {
  ip?: string
  ports?: { game?: number; query?: number; rcon?: number; [kind: string]: number | undefined }
  launch_params?: string[]
  rcon_password?: string
  admin_password?: string
  restore_mods_on_startup?: boolean
  launch_on_startup?: boolean
  process_monitoring?: boolean
  /** What was changed while the server ran; the agent applies it once that is down. */
  updateWhileUp?: Partial<ServerProcess> | null
  /** One bit for each processor core; a text where a number would round it. */
  affinity_mask?: WholeNumber | string
  priority_level?: number | string | null
  /** Seconds until the agent restarts a server that crashed or exited. */
  grace_period?: number
  /** Spelt so by the agents. */
  lifeness_probe?: LivenessProbe
  backups?: BackupSettings
  streaming?: { enabled?: boolean }
  metrics_retention?: number
  try_interactive_execution?: boolean
  ignored_paths?: string[] | string | null
}

export interface LivenessProbe {
  enabled?: boolean
  /** In seconds. */
  interval?: number
  max_failures?: number
  reset_failures?: boolean
}

export interface BackupSettings {
  enabled?: boolean
  at_startup?: boolean
  /** In minutes; 0 for none by schedule. */
  interval?: number
  /** In days. */
  maximum_keep_time?: number
  filelist?: string[]
  /** Paths of scheduled backups alone. */
  interval_backups_paths?: string[]
  /** "local" or the id of a backup target. */
  target?: string
}

/** What an agent pushes about a server while its topic is subscribed. */
export interface SubscriptionEvent {
  /** The server's id. */
  topic: ServerId
  /** "server.metrics", whose data is a part of a `ServerRecord`, "rcon.message" and others. */
  event?: string
  data?: unknown
}

export interface ServerActions {
  servers: { send: NoParameters; reply: { servers?: ServerRecord[] } }
  server: { send: { server: ServerId }; reply: { server?: ServerRecord } }
  server_start: { send: { server: ServerId }; reply: unknown }
  /** Answered once the server is down, so after the time for which players are warned. */
  server_stop: { send: { server: ServerId }; reply: unknown }
  /** `restart_at`, in seconds since 1970, is when the agent starts the server again. */
  server_restart: { send: { server: ServerId }; reply: { parameters?: { restart_at?: number } } }
  server_stop_cancel: { send: { server: ServerId; force_update_skip?: boolean }; reply: unknown }
  server_kill: { send: { server: ServerId }; reply: unknown }
  /** Also clears a lock and a stuck state. */
  server_force_kill: { send: { server: ServerId }; reply: unknown }
  subscribe: { send: { topic: ServerId }; reply: unknown }
  unsubscribe: { send: { topic: ServerId }; reply: unknown }
}

export interface ServerMessages {
  subscription_event: { parameters?: SubscriptionEvent }
}
