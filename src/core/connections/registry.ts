import { shallowReactive } from 'vue'
import type { IpData } from '@/bridge/channels'
import type { AgentHealth, InstallationDetails, SystemInfo } from '../protocol/host'
import type { AgentStatusDocument } from '../protocol/session'

type Availability = 'unavailable' | 'checking' | 'available' | 'connecting' | 'connected' | 'error'

/** Why an agent can't be used, as far as it is known. */
export type ReachabilityReason =
  | 'network'
  | 'timeout'
  | 'tls'
  /** The certificate was renewed, and the operator hasn't accepted the new key. */
  | 'key_changed'
  | 'not_agent'
  | 'session_rejected'
  | 'temporarily_blocked'
  /** The agent lets a socket open and then says nothing. */
  | 'unanswered'
  /** What it says is no message of an agent. */
  | 'unreadable'
  /** It hung up by itself. */
  | 'hung_up'
  /** The system's keyring, which the saved password needs, is locked or missing. */
  | 'keyring_locked'
  /** None was saved, or its key is gone. */
  | 'password_missing'

/** The live state of one agent. Screens read it in place and follow every change of a field. */
export interface AgentConnection {
  /** The agent label. */
  readonly name: string
  displayName: string
  websocket?: WebSocket
  /** Of the saved address, or what its host name resolved to. */
  ip_addr?: string
  hostname?: string
  port?: number
  /** The root of the agent's HTTP side. */
  statusURL: string
  /** The saved address. */
  connectionString: string
  availability: Availability
  /** True from the making of a socket until it closes. */
  isConnecting: boolean
  isConnected: boolean
  /** True once the sign-in and the first questions after it are done. */
  isAuthenticated: boolean
  username: string
  /** As it was saved: the agent may call its user something else. */
  savedUsername: string
  password: string
  /** None before the sign-in. */
  permissions?: string[]
  server_permissions?: Record<string, string[]>
  systemInfo?: SystemInfo
  systemHealth?: AgentHealth
  /** At the sign-in, the agent refused to tell what its host is. */
  isHostHidden?: boolean
  /** And how it is doing. */
  isHealthHidden?: boolean
  installationDetails?: InstallationDetails
  reachabilityReason?: ReachabilityReason
  /** Why the last sign-in came to nothing although the agent is there. It stands until one works. */
  signInFailure?: ReachabilityReason
  agentStatus?: AgentStatusDocument
  /** When an availability check last found the agent, in milliseconds since 1970. */
  lastSeen?: number
  /** When the agent last said anything, by the page's own clock in milliseconds. */
  lastHeardMs: number
  /** In characters, like all traffic here. */
  dataSent: number
  dataReceived: number
  /** In milliseconds; not a number before the first answer. */
  averageLatency: number
  /** Characters per second, and the totals of a second ago. */
  counters: TrafficCounters
  /** Of the last 50 answers, in milliseconds; screens follow `averageLatency`. */
  readonly latencies: number[]
  autoConnect?: boolean
  ip_data?: IpData | false | null
}

interface TrafficCounters {
  ioIn?: number
  ioOut?: number
  io?: number
  dataReceived?: number
  dataSent?: number
}

interface Registry {
  /** The store of the manager's own state, as far as connections care for it. */
  managerStore?: { readonly agent?: string | null }
  /** By agent label. The map is replaced when an agent comes or goes. */
  connections: ReadonlyMap<string, AgentConnection>
}

// Shallow: replies can be large, and nobody follows what is inside them.
export const websocketStore = shallowReactive<Registry>({ connections: new Map() })

/** The start-up calls it once. */
export function linkManagerStore(store: Registry['managerStore']) {
  websocketStore.managerStore = store
}

export const getConnection = (agentLabel: string) => websocketStore.connections.get(agentLabel)

/** The connection of the given agent, else of the current one. */
export function resolveConnection(agent?: string | null): AgentConnection | undefined {
  const label = agent || websocketStore.managerStore?.agent
  return label ? getConnection(label) : undefined
}

/** Connected, and ready to be asked. */
export const isSignedIn = (agentLabel: string) => getConnection(agentLabel)?.isAuthenticated === true

/** The agent said itself that it lets nobody in with these credentials, or not now. */
export const isRefusal = (reason: ReachabilityReason | undefined) =>
  reason === 'session_rejected' || reason === 'temporarily_blocked'

/** What the operator calls an agent. */
export const titleOf = ({ displayName, name }: AgentConnection) => displayName || name

/** True from the first step towards a connection until it is closed. */
export const isInUse = ({ isConnecting, availability }: AgentConnection) =>
  isConnecting || availability === 'connecting'

type NewConnection = Pick<AgentConnection, 'name'> & Partial<AgentConnection>

/** A connection that has done nothing yet. */
export function newConnection(known: NewConnection): AgentConnection {
  return shallowReactive<AgentConnection>({
    displayName: known.name,
    statusURL: '',
    connectionString: '',
    availability: 'unavailable',
    isConnecting: false,
    isConnected: false,
    isAuthenticated: false,
    username: '',
    savedUsername: known.username ?? '',
    password: '',
    lastHeardMs: 0,
    dataSent: 0,
    dataReceived: 0,
    averageLatency: 0,
    counters: {},
    latencies: [],
    ...known,
  })
}

export function storeConnection(record: AgentConnection) {
  if (getConnection(record.name) !== record) {
    websocketStore.connections = new Map(websocketStore.connections).set(record.name, record)
  }
}

export function dropConnection(agentLabel: string) {
  const connections = new Map(websocketStore.connections)
  if (connections.delete(agentLabel)) websocketStore.connections = connections
}
