import { openAgentConnection, waitUntilReady } from './openConnection'
import type { AgentConnection } from './registry'
import { leaveSocket } from './release'
import { changeSavedConnections } from './savedConnections'
import { wsBus } from './wsBus'

const SIGN_IN_MS = 10_000

/**
 * Saves a password that the agent has confirmed, then signs in with it. It stays whatever becomes of that sign-in: the
 * agent may be restarting or blocking for a while. Only when it refuses this very password is the former one in force
 * again, and the answer false. Rejects when the password can't be saved; the page goes on with it all the same.
 */
export async function adoptPassword(record: AgentConnection, password: string): Promise<boolean> {
  const former = record.password
  const isTaken = await signInWith(record, password)
  if (!isTaken) await signInWith(record, former)
  return isTaken
}

async function signInWith(record: AgentConnection, password: string): Promise<boolean> {
  const { name, connectionString, username } = record
  record.password = password
  leaveSocket(record)
  await changeSavedConnections(list => {
    const entry = list.find(entry => entry.name === name)
    if (entry) entry.password = password
  })
  try {
    await openAgentConnection(wsBus, name, connectionString, username, password)
    await waitUntilReady(name, SIGN_IN_MS)
  } catch {
    // why stands in the connection, which tries again by itself
  }
  return record.signInFailure !== 'session_rejected'
}
