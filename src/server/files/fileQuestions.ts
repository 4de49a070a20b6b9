import { askAgent } from '@/core/asking/askAgent'
import { listFolder } from '@/core/servers/listFolder'
import { separatorOf } from '@/core/servers/serverFiles'

/** What lies in one folder now; the tree on screen may be out of date. */
export const listNow = (agent: string, server: string, root: string, options: { expand?: boolean } = {}) =>
  listFolder(agent, server, { root, levels: 1, timeoutMs: 15_000, ...options })

/**
 * Makes a folder. Agents have no action for that, but they make the folder of a file that is missing one, and the
 * folder stays when the file goes.
 */
export async function makeFolder(agent: string, server: string, path: string, timeoutMs?: number) {
  const filepath = `${path}${separatorOf(agent)}.placeholder`
  const reply = await askAgent(agent, 'write_file', { server, filepath, content: '' }, timeoutMs)
  if (reply.status === 'ok') await askAgent(agent, 'delete_file', { server, filepath })
  return reply
}
