import type { ServerId } from './servers'

/** A line of a game's remote console. */
export interface RconLogEntry {
  /** "in" went to the game, anything else came from it. */
  direction?: string
  payload?: string
}

export interface ServerConsoleActions {
  /** What the game answers is pushed as "rcon.message". */
  server_rcon_send: { send: { server: ServerId; payload: string }; reply: unknown }
  /** `since` is in seconds since 1970, with a fraction; the oldest entry comes first. */
  server_rcon_read: {
    send: { server: ServerId; since: number }
    reply: { parameters?: { rcon_logs?: RconLogEntry[] } }
  }
  /** The token signs the stream connection in. */
  server_stream: { send: { server: ServerId }; reply: { parameters?: { token?: string } } }
  server_stream_cancel: { send: { server: ServerId }; reply: unknown }
}
