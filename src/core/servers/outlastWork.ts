import { askAgent } from '../asking/askAgent'
import { isRefused } from '../asking/isRefused'
import { getConnection } from '../connections/registry'
import type { ServerId, ServerRecord } from '../protocol/servers'
import { awakeMs, HOUR, pause } from '../values/time'
import { isWorkedOn } from './serverStates'

const LOOK_MS = 5_000

/**
 * Waits while the agent works on a server, whatever it does there, also through a lost connection. Gives up at the
 * deadline, or once `isEnough`. Tells whether there was anything to wait for, and the last record.
 */
export async function outlastWork(
  agent: string,
  server: ServerId,
  { deadline = awakeMs() + HOUR, isEnough = (_: ServerRecord): boolean => false } = {},
) {
  let wasBusy = false
  let record: ServerRecord = {}
  while (getConnection(agent) && awakeMs() < deadline) {
    const reply = await askAgent(agent, 'server', { server })
    if (reply.status === 'ok') record = reply.server ?? {}
    const isOver = reply.status === 'ok' ? !isWorkedOn(record) || isEnough(record) : isRefused(reply)
    if (isOver) break
    wasBusy ||= reply.status === 'ok'
    await pause(LOOK_MS)
  }
  return { wasBusy, record }
}
