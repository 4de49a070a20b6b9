import { isAtWork } from './agentWork'
import { endRequests } from './requests'
import { isInUse, websocketStore, type AgentConnection } from './registry'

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

const LOOK_AGAIN_MS = 1_000
let nextLook: ReturnType<typeof setTimeout> | undefined

/** Browser mode keeps one agent connected at a time: this one. Others go as soon as no work on them is under way. */
export const releaseOtherConnections = (agentLabel: string) => release(agentLabel, isInUse)

function release(agentLabel: string, isHeld: (record: AgentConnection) => boolean) {
  clearTimeout(nextLook)
  const others = [...websocketStore.connections.values()].filter(({ name }) => name !== agentLabel)
  for (const record of others) if (isHeld(record) && !isAtWork(record)) leaveSocket(record)
  // By then the operator may be opening another agent, to which there is no socket yet.
  const hasSocket = ({ isConnecting }: AgentConnection) => isConnecting
  if (others.some(isAtWork)) nextLook = setTimeout(release, LOOK_AGAIN_MS, agentLabel, hasSocket)
}

/** Browser mode connects an agent again that is in view, or has work under way. */
export const isWantedInBrowser = (record: AgentConnection) =>
  websocketStore.managerStore?.agent === record.name || isAtWork(record)
