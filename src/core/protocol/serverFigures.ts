import type { PlayerFigures, ServerId, ServerRecord, ServerTransfer } from './servers'

/** How a server was doing at one moment. Every field can be missing. */
export interface MetricsSample {
  /** Rises with time, from 1. */
  id?: number
  /** In seconds since 1970, as a number or its text. */
  date?: number | string
  timestamp?: number | string
  cpu_usage?: number
  memory_usage?: number
  io?: ServerTransfer
  a2s?: PlayerFigures
  pellmark?: ServerRecord['pellmark']
}

/** What happened to a server, as the agent keeps it. */
export interface ServerEventRecord {
  id?: number | string
  /** In seconds since 1970. */
  date?: number
  /** Such as "server.started". */
  event?: string
  server?: ServerId
  /** JSON text, or empty. */
  details?: string
}

/** What agents push about a server to whoever subscribed to it. */
export interface PushedServerEvents {
  'server.metrics': MetricsSample & Pick<ServerRecord, 'state' | 'runtime_since'>
  /** What the game wrote on its remote console. */
  'rcon.message': unknown
  /** Whatever the agent wrote into the server's log. These arrive under names of their own. */
  recorded: ServerEventRecord
}

/** What a game server answers to a query over the network. Games differ in the spelling. */
export interface QueryResponse {
  Players?: number
  MaxPlayers?: number
  Map?: string
  Version?: string
  Rules?: Record<string, string>
  [member: string]: unknown
}

export interface ServerFigureActions {
  /** The samples since a moment, in seconds since 1970, oldest first. */
  server_metrics: {
    send: { server: ServerId; up_to_timestamp: number }
    reply: { parameters?: { metrics?: MetricsSample[] } }
  }
  /** The newest samples, or with `from` those up to that id. */
  query_server_metrics: {
    send: { server: ServerId; count: number; from?: number }
    reply: {
      parameters?: { metrics?: MetricsSample[]; data?: { from?: number; to?: number; total_count?: number } }
    }
  }
  /** Days are written YYYY-MM-DD, in UTC. */
  query_server_events: {
    send: { server: ServerId; start_date?: string; end_date?: string }
    reply: { parameters?: { events?: ServerEventRecord[] } }
  }
  server_a2s: {
    send: { server: ServerId; query: 'server_info' | 'rules_info' | 'player_info' }
    reply: { parameters?: { response?: QueryResponse; server_info?: unknown }; server_info?: unknown }
  }
}
