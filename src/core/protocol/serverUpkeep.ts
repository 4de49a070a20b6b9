/*
 * Maps each request about setting up, changing, copying, checking or removing a game server to
 * what is sent and what comes back. The settings type is derived from `ServerProcess` and
 * `ServerEnvironment`, so a field added to either can be sent here too unless an `Omit` names it.
 * `updateWhileUp` is left out, which keeps the agent's pending changes from being typed as a
 * setting.
 */
import type { NoParameters } from './envelope'
import type { ServerEnvironment, ServerId, ServerProcess, ShutdownWarning } from './servers'

/** What an operator can change about a server. Whatever is left out keeps its value. */
export type ServerConfiguration = Omit<
  ServerProcess,
  'priority_level' | 'restore_mods_on_startup' | 'updateWhileUp' | 'ignored_paths'
> &
  Omit<ServerEnvironment, 'ignored_paths'> & {
    priority_level?: number | string | null
    /**
     * Omitted above and declared anew because intersecting `boolean` with `boolean | null` would
     * leave `boolean` and refuse null.
     */
    restore_mods_on_startup?: boolean | null
    notifications?: Partial<Record<'shutdown' | 'update_game' | 'update_mod', ShutdownWarning | null>>
    features?: Record<string, unknown>
    /**
     * Records can hold this as a list, a text or null, in `environment` or `process`; here it has
     * to be an array.
     */
    ignored_paths?: string[]
  }

export interface ServerPorts {
  game?: number
  query?: number
  rcon?: number
}

export interface ServerUpkeepActions {
  server_deploy: {
    send: { id: string; title: string; branch: string; configuration: { ports: ServerPorts } }
    reply: unknown
  }
  server_archives: {
    send: NoParameters
    /**
     * An entry is a bare name or an object, so check with `typeof` before reading `name`.
     */
    reply: { parameters?: { archives?: (string | { name?: string; created_at?: string })[] } }
  }
  server_import: { send: { archive: string; id: string; ports: ServerPorts }; reply: unknown }
  /**
   * `archive` stands at the top of the reply, not under `parameters`.
   */
  server_export: { send: { server: ServerId }; reply: { archive?: string } }
  server_remove: { send: { server: ServerId }; reply: unknown }

  server_update: { send: { server: ServerId; configuration: ServerConfiguration }; reply: unknown }
  server_branch: { send: { server: ServerId; branch: string }; reply: unknown }
  server_copy: { send: { source: ServerId; target: string }; reply: { parameters?: { server?: string } } }
  server_migrate_id: {
    send: { server: ServerId; new_id: string }
    reply: { parameters?: { server?: string; firewall_warning?: string } }
  }
  server_rebuild: { send: { server: ServerId }; reply: unknown }
  server_restore: { send: { server: ServerId }; reply: unknown }
  /** Runs the stored wipe now. */
  server_wipe: { send: { server: ServerId }; reply: unknown }
  verify_server_snapshot: {
    send: { server: ServerId; check_cache_snapshot: true; check_old_snapshot: true }
    reply: {
      parameters?: { new_files_count?: number; not_cached_files_count?: number; report_file_path?: string }
    }
  }
  /** With `check`, says whether an update waits; without it, applies the update. */
  server_title_update: {
    /**
     * The type refuses `check: false`; leave the field out to apply the update.
     */
    send: { server: ServerId; check?: true }
    reply: { parameters?: { update_available?: boolean; can_apply?: boolean } }
  }
  /** Windows only: whether games can open windows in the session of a signed-in user. */
  agent_check_windows_interactive_settings: {
    send: NoParameters
    reply: {
      parameters?: {
        session_username?: string
        start_server_as_system?: boolean
        start_server_interactive?: boolean
        user_is_admin?: boolean
      }
    }
  }
}
