import { askAgent } from '@/core/asking/askAgent'
import { wsBus } from '@/core/connections/wsBus'
import type { Failure } from '@/core/protocol/envelope'
import type { GameConfigDocument } from '@/core/protocol/gameConfig'
import { isPlainObject } from '@/core/values/isPlainObject'

type ReadConfig = { status: 'ok'; content: GameConfigDocument } | Failure

/** An answer without a configuration counts as failed, so that nothing can be saved over the real one. */
export async function readGameConfig(agent: string, server: string): Promise<ReadConfig> {
  const reply = await askAgent(agent, 'server_gameconfig_read', { server })
  if (reply.status !== 'ok') return reply
  const content: unknown = reply.parameters?.content
  return isPlainObject(content)
    ? { status: 'ok', content }
    : { status: 'error', error: 'unreadable', details: '' }
}

/**
 * `hotreload` is only sent for games that can reload while they run. All views of the server hear of what was stored, also
 * when the editor has gone meanwhile, so `content` must not change any more.
 */
export async function writeGameConfig(
  agent: string,
  server: string,
  content: GameConfigDocument,
  hotreload?: boolean,
) {
  const sent = { server, content, ...(hotreload !== undefined && { hotreload }) }
  const reply = await askAgent(agent, 'server_gameconfig_write', sent)
  if (reply.status === 'ok') wsBus.emit('game-config-saved', { agent, server, content })
  return reply
}
