/*
 * Hands out and replaces a server's game configuration, carrying new values over into
 * `serverDZ.cfg` where that file exists.
 */
import type { GameConfigActions, GameConfigDocument } from '@/core/protocol/gameConfig'
import type { ActionsOf } from './actions'

export const gameConfigActions: ActionsOf<GameConfigActions> = {
  server_gameconfig_read: ({ server }, { agent }) => ({
    parameters: { content: agent.server(server).gameConfig },
  }),

  server_gameconfig_write({ server, content }, { agent }) {
    const { files } = Object.assign(agent.server(server), { gameConfig: content })
    const file = files.text('serverDZ.cfg')
    // Only lines already there change: with `hostname` set to `y`, `hostname = "x";` becomes
    // `hostname = "y";`, while keys without a line aren't added.
    if (file !== undefined) files.write('serverDZ.cfg', withValues(file, content))
  },
}

/** The game's own file, whose lines read `name = value;`. */
const withValues = (file: string, content: GameConfigDocument) =>
  file.replace(/^(\w+) = .*;$/gm, (line, name: string) =>
    name in content ? `${name} = ${JSON.stringify(content[name])};` : line,
  )
