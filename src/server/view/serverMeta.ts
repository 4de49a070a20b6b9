import type { QueryResponse } from '@/core/protocol/serverFigures'
import type { PlayerFigures } from '@/core/protocol/servers'

/** Who plays on a server, and what. */
export interface ServerMeta {
  /** Whether the game answered; null before it was asked. */
  status: boolean | null
  playerCount: number
  playerMaxCount: number
  map: string
  gameVersion: string
}

export const unknownMeta: Readonly<ServerMeta> = {
  status: null,
  playerCount: 0,
  playerMaxCount: 0,
  map: '',
  gameVersion: '',
}

export const metaFromQuery = ({ Players, MaxPlayers, Map, Version }: QueryResponse = {}): ServerMeta => ({
  status: true,
  playerCount: Players ?? 0,
  playerMaxCount: MaxPlayers ?? 0,
  map: Map ?? '',
  gameVersion: Version ?? '',
})

/** Figures without players say nothing; those with players may leave out what hasn't changed. */
export function metaFromFigures(before: ServerMeta, figures?: PlayerFigures | null): ServerMeta {
  if (typeof figures?.players !== 'number') return before
  return {
    status: true,
    playerCount: figures.players,
    playerMaxCount: figures.players_max || figures.maxplayers || 0,
    map: figures.map || before.map,
    gameVersion: figures.version || before.gameVersion,
  }
}
