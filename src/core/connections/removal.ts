import { dropConnection, getConnection, storeConnection, type AgentConnection } from './registry'
import { changeSavedConnections } from './savedConnections'

/** Removes an agent from the manager. A connected one goes once its socket has closed. */
export async function removeConnection(agentLabel: string): Promise<void> {
  const record = getConnection(agentLabel)
  if (!record) return

  record.deleteOnDisconnect = true
  if (record.isConnected && record.websocket) record.websocket.close()
  else await forgetConnection(record)
}

/** Takes an agent off the page and out of the saved list. One that can't leave the list stays on the page too. */
export async function forgetConnection(record: AgentConnection): Promise<void> {
  dropConnection(record.name)
  try {
    await changeSavedConnections(list => list.filter(entry => entry.name !== record.name))
  } catch (cause) {
    console.error('[ws] Failed to remove connection from storage:', cause)
    record.deleteOnDisconnect = false
    if (!getConnection(record.name)) storeConnection(record)
  }
}
