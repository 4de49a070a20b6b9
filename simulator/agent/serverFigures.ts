/*
 * Answers queries about a server's past and present from what the simulated server has already
 * gathered: its samples, its events and its latest figures. Nothing here changes the server.
 */
import type { ServerFigureActions } from '@/core/protocol/serverFigures'
import type { ActionsOf } from './actions'
import { Refusal } from './refusal'

export const serverFigureActions: ActionsOf<ServerFigureActions> = {
  server_metrics: ({ server, up_to_timestamp }, { agent }) => ({
    parameters: { metrics: agent.server(server).metrics.filter(sample => sample.date >= up_to_timestamp) },
  }),

  // Pages backwards through the samples, whose ids rise by one from 1. With 100 samples, `from` 50
  // and `count` 10 give the ids 41 to 50; without `from`, the newest ones come. `data` describes
  // the whole history, and its ids are undefined while there are no samples.
  query_server_metrics({ server, count, from = Infinity }, { agent }) {
    const { metrics } = agent.server(server)
    return {
      parameters: {
        metrics: metrics.filter(sample => sample.id <= from).slice(-count),
        data: { from: metrics[0]?.id, to: metrics.at(-1)?.id, total_count: metrics.length },
      },
    }
  },

  query_server_events({ server, start_date, end_date }, { agent }) {
    const events = agent.server(server).events.filter(event => {
      // The day is taken in UTC: 1714557600 gives "2024-05-01". Days written this way sort as
      // text, so plain comparison works, and both end days are included.
      const day = new Date(event.date * 1000).toISOString().slice(0, 10)
      return (!start_date || day >= start_date) && (!end_date || day <= end_date)
    })
    return { parameters: { events } }
  },

  server_a2s({ server: id, query }, { agent }) {
    const server = agent.server(id)
    if (!server.isRunning) throw new Refusal('a2s-error', 'The server does not answer')
    const { players = 0, players_max = 60, map = '', version = '1.27' } = server.record.a2s ?? {}
    const answers = {
      server_info: { Players: players, MaxPlayers: players_max, Map: map, Version: version },
      rules_info: { Rules: server.rules },
      player_info: { Players: players },
    }
    return { parameters: { response: answers[query] } }
  },
}
