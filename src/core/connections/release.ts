import { isBrowserMode } from '@/bridge/browserMode'
import { endRequests } from './requests'
import { getConnection, isInUse, websocketStore, type AgentConnection } from './registry'

/**
 * Lets go of an agent. Nobody listens to its socket any more, so it isn't connected again by itself; it stays in the
 * list.
 */
export function leaveSocket(record: AgentConnection) {
  const socket = record.websocket
  record.websocket = undefined
  record.isConnecting = false
  record.isConnected = false
  record.isAuthenticated = false
  record.availability = 'available'
  record.reachabilityReason = undefined
  record.signInFailure = undefined
  socket?.close()
  endRequests(socket)
}

/** Browser mode keeps one agent connected at a time: this one. */
export function releaseOtherConnections(agentLabel: string) {
  for (const record of websocketStore.connections.values()) {
    if (record.name !== agentLabel && isInUse(record)) leaveSocket(record)
  }
}

/**
 * Nothing more is heard of an agent that was removed, nor of one that browser mode has let go of for another, until the
 * operator opens it again.
 */
export function isLetGo(agentLabel: string) {
  const record = getConnection(agentLabel)
  if (!record) return true
  return isBrowserMode() && !record.isConnected && websocketStore.managerStore?.agent !== agentLabel
}
