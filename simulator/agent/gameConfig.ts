import type { GameConfigActions } from '@/core/protocol/gameConfig'
import type { ActionsOf } from './actions'

export const gameConfigActions: ActionsOf<GameConfigActions> = {
  server_gameconfig_read: ({ server }, { agent }) => ({
    parameters: { content: agent.server(server).gameConfig },
  }),

  server_gameconfig_write({ server, content }, { agent }) {
    agent.server(server).gameConfig = content
  },
}
