import type { NoParameters } from './envelope'

/** What the signed-in user may do. "*" stands for everything. */
export interface WhoamiReply {
  username: string
  permissions: string[]
  /** Rights for single servers, by server id. Users who have some have no others on any server. */
  server_permissions?: Record<string, string[]>
}

/** The document that an agent serves at the root of its address. */
export interface AgentStatusDocument {
  agent: { version: string; [member: string]: unknown }
  [member: string]: unknown
}

export interface SessionActions {
  whoami: { send: NoParameters; reply: { parameters?: Partial<WhoamiReply> } }
  /** From then on the agent pushes its console output as "stdout". */
  enable_stdout: { send: { enable: boolean }; reply: unknown }
}
