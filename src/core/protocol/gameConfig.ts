import type { ServerId } from './servers'

/** The configuration of a game, in the form that the game has for it. */
export type GameConfigDocument = Record<string, unknown>

export interface GameConfigActions {
  server_gameconfig_read: {
    send: { server: ServerId }
    reply: { parameters?: { content?: GameConfigDocument } }
  }
  /** Replaces the whole document. `hotreload` is left out for games that can't reload while they run. */
  server_gameconfig_write: {
    send: { server: ServerId; content: GameConfigDocument; hotreload?: boolean }
    reply: unknown
  }
}
