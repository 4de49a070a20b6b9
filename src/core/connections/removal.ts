import { dropConnection, getConnection } from './registry'
import { leaveSocket } from './release'
import { changeSavedConnections } from './savedConnections'

/** Removes an agent from the manager. False when it can't leave the saved list: then it stays as it is. */
export async function removeConnection(agentLabel: string): Promise<boolean> {
  try {
    await changeSavedConnections(list => list.filter(({ name }) => name !== agentLabel))
  } catch (cause) {
    console.error('[ws] Failed to remove connection from storage:', cause)
    return false
  }
  const record = getConnection(agentLabel)
  if (record) leaveSocket(record)
  dropConnection(agentLabel)
  return true
}
