import { reconnect } from './agentSocket'
import { openAgentConnection, waitUntilReady } from './openConnection'
import { getConnection } from './registry'
import { leaveSocket } from './release'
import { wsBus } from './wsBus'

interface Access {
  url: string
  username: string
  password: string
}

/**
 * Connects to a known agent with other access data and saves them; its name, place and auto-connect stay. Rejects when
 * that fails, and the former access is in force again.
 */
export async function changeAccess(agentLabel: string, change: Partial<Access>): Promise<void> {
  const record = getConnection(agentLabel)
  if (!record) throw new Error(`[${agentLabel}] Connection not found in store`)

  const former = { url: record.connectionString, username: record.username, password: record.password }
  async function open({ url, username, password }: Access) {
    leaveSocket(record!)
    await openAgentConnection(wsBus, agentLabel, url, username, password)
  }

  try {
    await open({ ...former, ...change })
    await waitUntilReady(agentLabel)
  } catch (cause) {
    await open(former).catch(() => reconnect(agentLabel))
    throw cause
  }
}
