import type { NoParameters } from './envelope'

/** The host's figures at one moment. */
export interface HostSample {
  /** In seconds since 1970, as a number or its text. */
  date?: number | string
  agent?: { cpu?: number; memory?: number; goroutines?: number }
  /** CPU in percent, memory in bytes. */
  system?: { cpu?: number; memory?: number }
}

export interface AgentEvent {
  id?: number | string
  level?: 'INFO' | 'WARNING' | 'ERROR' | 'CRITICAL'
  message?: string
  /** In seconds since 1970. */
  date?: number
  code?: string
  source?: string
  entity?: string
  user_space?: string
  /** An object or its JSON text. */
  details?: unknown
}

export interface DownloadLogEntry {
  /** "download.completed", "download.failed" and others. */
  status?: string
  reason?: string
  /** In seconds since 1970. */
  date?: number
  op_id?: string | number
  details?: {
    type?: string
    entity_id?: string | number
    downloader_type?: string
    [member: string]: unknown
  }
}

/** Somebody who is signed in to the agent. */
export interface LoginSession {
  username?: string
  ip?: string
  session_id?: string
}

export interface AgentPlugin {
  name?: string
  version?: string | number
  details?: Record<string, unknown>
}

/** What an action needs to be told: parameter name → type, such as "string" or "list[int]". */
export interface ActionDescription {
  required_parameters?: Record<string, string>
  optional_parameters?: Record<string, string>
}

export interface AgentUpkeepActions {
  agent_metrics: { send: { days: number }; reply: { parameters?: { metrics?: HostSample[] } } }
  agent_statistics: {
    send: NoParameters
    reply: { parameters?: { statistics?: { servers?: { running?: number; total?: number } } } }
  }
  query_agent_events: {
    send: {
      count: number
      search?: string
      level?: string[]
      source?: string
      code?: string
      /** The cursor that an earlier reply gave as `to`. */
      from?: string | number
    }
    reply: {
      parameters?: { events?: AgentEvent[]; data?: { total_count?: number; to?: string | number | null } }
    }
  }
  query_downloader_log: {
    send: { count: number }
    reply: { parameters?: { downloads?: DownloadLogEntry[]; data?: { total_count?: number } } }
  }
  list_sessions: {
    send: NoParameters
    reply: { parameters?: { sessions?: LoginSession[] } }
  }
  list_actions: {
    send: NoParameters
    reply: { parameters?: { actions?: Record<string, ActionDescription> } }
  }

  dns_config: {
    send: NoParameters
    reply: { parameters?: { dns_config?: { ipv4?: string[]; ipv6?: string[] }; error?: string } }
  }
  dns_resolve: {
    send: { hostname: string; type: 'A' | 'AAAA' | 'CNAME' }
    reply: { parameters?: { resolved?: string[]; error?: string } }
  }
  system_command: {
    send: { executor: 'cmd' | 'bash' | 'powershell'; single_line_command: string }
    reply: { parameters?: { stdout?: string; stderr?: string; exit_code?: number } }
  }

  mcp_token_status: {
    send: NoParameters
    reply: { parameters?: { configured?: boolean; prefix?: string; created_at?: number } }
  }
  /** The token is told this once. */
  mcp_token_generate: { send: NoParameters; reply: { parameters?: { token?: string; prefix?: string } } }
  mcp_token_rotate: { send: NoParameters; reply: { parameters?: { token?: string; prefix?: string } } }
  mcp_token_disable: { send: NoParameters; reply: unknown }

  list_plugins: { send: NoParameters; reply: { plugins?: AgentPlugin[] } }
  plugin_download: {
    send: { plugin: string }
    reply: { parameters?: { version?: string; updated?: boolean; filename?: string } }
  }

  agent_config_read: { send: NoParameters; reply: { parameters?: { contents?: string; path?: string } } }
  /** Checks and stores the file; `agent_config_reload` applies it. */
  agent_config_write: { send: { contents: string }; reply: { parameters?: { backup?: string } } }
  agent_config_reload: {
    send: NoParameters
    /** The keys that count only after the agent has started again. */
    reply: { parameters?: { restart_required?: string[] } }
  }
}
