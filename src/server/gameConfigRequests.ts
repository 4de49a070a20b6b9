import { askAgent } from '@/core/asking/askAgent'
import { unreadable } from '@/core/asking/noAnswer'
import { wsBus } from '@/core/connections/wsBus'
import { rememberSaves } from '@/core/editing/recentSaves'
import type { Failure } from '@/core/protocol/envelope'
import type { GameConfigDocument } from '@/core/protocol/gameConfig'
import { keyOfServer } from '@/core/servers/keyOfServer'
import { isPlainObject } from '@/core/values/isPlainObject'

type ReadConfig = { status: 'ok'; content: GameConfigDocument } | Failure

const saves = rememberSaves<GameConfigDocument>()

/**
 * All views of the server hear of what was read. An answer without a configuration counts as failed, so that nothing can
 * be saved over the real one.
 */
export async function readGameConfig(agent: string, server: string): Promise<ReadConfig> {
  const reply = await askAgent(agent, 'server_gameconfig_read', { server })
  if (reply.status !== 'ok') return reply
  if (!isPlainObject(reply.parameters?.content)) return unreadable
  const content = saves.correct(keyOfServer(agent, server), reply.parameters.content)
  wsBus.emit('game-config', { agent, server, content })
  return { status: 'ok', content }
}

/**
 * Writes `content` in place of what was `read` just before. `hotreload` is only sent for games that can reload while they
 * run. All views of the server hear of it, also when the editor has gone meanwhile, so `content` must not change any more.
 */
export async function writeGameConfig(
  agent: string,
  server: string,
  {
    read,
    content,
    hotreload,
  }: { read: GameConfigDocument; content: GameConfigDocument; hotreload?: boolean },
) {
  const sent = { server, content, ...(hotreload !== undefined && { hotreload }) }
  const reply = await askAgent(agent, 'server_gameconfig_write', sent)
  if (reply.status === 'ok') {
    saves.add(keyOfServer(agent, server), read, content)
    wsBus.emit('game-config', { agent, server, content })
  } else if (reply.mayBeDone) wsBus.emit('game-config', { agent, server })
  return reply
}
