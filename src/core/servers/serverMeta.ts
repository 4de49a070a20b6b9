import type { QueryResponse } from '../protocol/serverFigures'
import type { PlayerFigures } from '../protocol/servers'
import { isPlainObject } from '../values/isPlainObject'
import { parseJson } from '../values/parseJson'

/** Who plays on a server, and what. */
export interface ServerMeta {
  /** Whether the game answered; null before it was asked. */
  status: boolean | null
  playerCount: number
  playerMaxCount: number
  map: string
  gameVersion: string
}

/** What was learned; the rest stands as it was. */
type NewMeta = { [Name in keyof ServerMeta]?: ServerMeta[Name] | null }

export const unknownMeta: Readonly<ServerMeta> = {
  status: null,
  playerCount: 0,
  playerMaxCount: 0,
  map: '',
  gameVersion: '',
}

/** A figure that is missing keeps its old value; so does an empty text. */
const withNews = (before: ServerMeta, news: NewMeta): ServerMeta => ({
  status: true,
  playerCount: news.playerCount ?? before.playerCount,
  playerMaxCount: news.playerMaxCount ?? before.playerMaxCount,
  map: news.map || before.map,
  gameVersion: news.gameVersion || before.gameVersion,
})

/** Figures without players say nothing; those with players may leave out what hasn't changed. */
export function metaFromFigures(before: ServerMeta, figures?: PlayerFigures | null): ServerMeta {
  if (typeof figures?.players !== 'number') return before
  const { players, players_max, maxplayers, max_players, map, version } = figures
  const playerMaxCount = players_max || maxplayers || max_players || players_max
  return withNews(before, { playerCount: players, playerMaxCount, map, gameVersion: version })
}

/** What a game answered to the query "server_info". Agents wrap it in different ways, and games spell it in many. */
export interface QueryAnswer {
  parameters?: { response?: unknown; server_info?: unknown }
  server_info?: unknown
}

export function metaFromQuery(before: ServerMeta, { parameters, server_info }: QueryAnswer): ServerMeta {
  const answer = readObject(parameters?.response ?? parameters?.server_info ?? server_info)
  const news = {
    playerCount: answer.Players ?? answer.players,
    playerMaxCount: answer.MaxPlayers ?? answer.max_players ?? answer.maxplayers ?? answer.players_max,
    map: answer.Map || answer.map,
    gameVersion: answer.Version || answer.version,
  }
  const saysNothing = Object.values(news).every(
    value => value === undefined || value === null || value === '',
  )
  return saysNothing ? before : withNews(before, news)
}

type Spellings = QueryResponse & PlayerFigures

function readObject(answer: unknown): Spellings {
  const found = isPlainObject(answer) ? answer : parseJson(String(answer))
  return isPlainObject(found) ? (found as Spellings) : {}
}
