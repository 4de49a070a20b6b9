import { getConnection, websocketStore, type AgentConnection } from './registry'

/** True while the connection holds a socket that is open or opening. */
export function isConnectionLive(record: AgentConnection | undefined): boolean {
  if (!record) return false
  return record.isConnected || record.isConnecting || hasOpenSocket(record)
}

const hasOpenSocket = ({ websocket }: AgentConnection) =>
  websocket !== undefined && websocket.readyState < WebSocket.CLOSING

/** Lets go of an agent in browser mode. It stays in the list and isn't connected again by itself. */
export function releaseConnection(agentLabel: string) {
  const record = getConnection(agentLabel)
  if (!record || !isConnectionLive(record)) return

  record.intentionalRelease = true
  if (!hasOpenSocket(record)) {
    resetReleasedConnection(record)
    return
  }
  try {
    record.websocket!.close() // its close event resets the connection
  } catch (cause) {
    console.error(`[${agentLabel}] The connection could not be closed:`, cause)
    resetReleasedConnection(record)
  }
}

/** Browser mode keeps one agent connected at a time: this one. */
export function releaseOtherConnections(agentLabel: string) {
  for (const other of websocketStore.connections.keys()) {
    if (other !== agentLabel) releaseConnection(other)
  }
}

/** Closes the socket of a connection that is about to be opened anew or to go. Nobody listens to it any more. */
export function leaveSocket(record: AgentConnection) {
  const socket = record.websocket
  resetReleasedConnection(record)
  socket?.close()
}

export function resetReleasedConnection(record: AgentConnection) {
  record.intentionalRelease = false
  record.isConnecting = false
  record.isConnected = false
  record.isAuthenticated = false
  record.availability = 'available'
  record.reachabilityReason = undefined
  record.websocket = undefined
}
