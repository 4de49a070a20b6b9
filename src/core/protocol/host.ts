import type { NoParameters, WholeNumber } from './envelope'

/** What a game host is. */
export interface SystemInfo {
  agent?: { version?: string; identity?: string }
  cpu?: { cores?: number; arch?: string }
  /** Size in bytes. */
  disk?: number
  /** Size in bytes. */
  memory?: number
  os?: { family?: string; type?: string; version?: string }
  system?: { hostname?: string }
}

/** Bytes read and written since the host started. */
export interface TransferCounter {
  r?: WholeNumber
  w?: WholeNumber
}

/** How a game host is doing at this moment. */
export interface AgentHealth {
  /** Usage in percent. */
  agent?: { cpu?: number; memory?: number; goroutines?: number }
  system?: {
    hostname?: string
    /** Usage in percent. */
    cpu?: number
    /** Bytes in use. */
    memory?: number
    /** Bytes in use. */
    disk?: number
    io?: { net?: TransferCounter; disk?: TransferCounter }
  }
}

/** Where and how an agent is installed. */
export interface InstallationDetails {
  connection?: { addr?: string }
  [member: string]: unknown
}

export interface HostActions {
  request_system_info: { send: NoParameters; reply: SystemInfo }
  request_agent_health: { send: NoParameters; reply: AgentHealth }
  /** Passes a question on to a service behind the agent, whose answer stands in the reply as it came. */
  proxy: {
    send: { action: string; parameters?: unknown }
    reply: { parameters?: unknown; installation?: InstallationDetails; [member: string]: unknown }
  }
}

export interface HostMessages {
  agent_health: AgentHealth
  system_info: SystemInfo
  /** One line of the agent's console. */
  stdout: { parameters?: { log?: string } }
}
