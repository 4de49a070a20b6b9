import { askAgent } from '@/core/asking/askAgent'
import { untilBack } from '@/core/asking/untilBack'
import { getConnection } from '@/core/connections/registry'
import type { Answer } from '@/core/protocol/envelope'
import { isWorkedOn } from '@/core/servers/serverStates'
import { awakeMs, HOUR, MINUTE, pause } from '@/core/values/time'

const LOOK_MS = 5_000
/** The window is locked meanwhile, and a host can be gone for good. */
const ABSENCE_MS = 2 * MINUTE

/** The answer to a migration was lost with its connection: waits until the server shows under one of its ids. */
export async function findMigrated(
  agent: string,
  server: string,
  newId: string,
): Promise<Answer<'server_migrate_id'>> {
  const lost = { status: 'error', error: 'expired', details: '' } as const
  const end = awakeMs() + HOUR
  while (awakeMs() < end && (await untilBack(agent, ABSENCE_MS)) && getConnection(agent)) {
    const moved = await askAgent(agent, 'server', { server: newId })
    if (moved.status === 'ok' && !isWorkedOn(moved.server))
      return { status: 'ok', parameters: { server: newId } }
    const old = await askAgent(agent, 'server', { server })
    if (old.status === 'ok' && !isWorkedOn(old.server)) return lost
    await pause(LOOK_MS)
  }
  return lost
}
