import { isBrowserMode } from '@/bridge/browserMode'
import { useManagerStore } from '../stores/manager'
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
  record.systemHealth = undefined
  socket?.close()
  endRequests(socket)
}

const LOOK_AGAIN_MS = 1_000
let nextLook: ReturnType<typeof setTimeout> | undefined

/**
 * Browser mode keeps one agent connected at a time: this one. Others go as soon as no work on them is under way, and the
 * current one only when another takes its place: until then the operator may stay.
 */
export const releaseOtherConnections = (agentLabel: string) => release(agentLabel, isInUse)

function release(agentLabel: string, isHeld: (record: AgentConnection) => boolean) {
  clearTimeout(nextLook)
  const others = [...websocketStore.connections.values()].filter(({ name }) => name !== agentLabel)
  for (const record of others) if (isHeld(record) && !isWantedInBrowser(record)) leaveSocket(record)
  // By then the operator may be opening another agent, to which there is no socket yet.
  const hasSocket = ({ isConnecting }: AgentConnection) => isConnecting
  if (others.some(isAtWork)) nextLook = setTimeout(release, LOOK_AGAIN_MS, agentLabel, hasSocket)
}

/**
 * For an agent that was connected without opening its screens: in browser mode it takes the place of the current one,
 * or goes again when the operator has gone on meanwhile.
 */
export function settleAgent(agentLabel: string, isAwaited: boolean) {
  if (!isBrowserMode()) return
  const manager = useManagerStore()
  if (isAwaited || !manager.agent) manager.setAgent(agentLabel)
  releaseOtherConnections(manager.agent!)
}

/** Browser mode keeps an agent, and connects it again, that is the current one or has work under way. */
export const isWantedInBrowser = (record: AgentConnection) =>
  websocketStore.managerStore?.agent === record.name || isAtWork(record)
