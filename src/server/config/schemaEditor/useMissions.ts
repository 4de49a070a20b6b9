import { useLoad } from '@/core/asking/useLoad'
import { listFolder } from '@/core/servers/listFolder'
import type { GameConfigSchema } from '../schemas/gameConfigSchema'

/** The missions that lie on a server whose game asks for one; undefined until they could be read. */
export function useMissions(agent: string, server: string, schema: GameConfigSchema) {
  const { content: missions, load } = useLoad(
    () => listFolder(agent, server, { root: 'mpmissions', levels: 1 }),
    ({ entries }) => entries.filter(({ isFolder }) => isFolder).map(({ name }) => name),
  )

  const keys = schema.easyView.groups.flatMap(({ parameters }) => parameters.map(({ key }) => key))
  if (keys.includes('template')) void load()
  return missions
}
