import { shallowRef } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { readListing, separatorOf } from '@/core/servers/serverFiles'
import type { GameConfigSchema } from '../schemas/gameConfigSchema'

const FOLDER = 'mpmissions'

/** The missions that lie on a server whose game asks for one; undefined until they could be read. */
export function useMissions(agent: string, server: string, schema: GameConfigSchema) {
  const missions = shallowRef<string[]>()

  async function load() {
    const reply = await askAgent(agent, 'server_filetree', { server, root: FOLDER, levels: 1 })
    if (reply.status !== 'ok') return
    const entries = readListing(reply.parameters, { root: FOLDER, separator: separatorOf(agent) })
    missions.value = entries.filter(({ isFolder }) => isFolder).map(({ name }) => name)
  }

  const keys = schema.easyView.groups.flatMap(({ parameters }) => parameters.map(({ key }) => key))
  if (keys.includes('template')) void load()
  return missions
}
