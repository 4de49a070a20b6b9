import type { NoParameters } from './envelope'
import type { ServerId } from './servers'

export interface UserRecord {
  username: string
  roles?: string[]
}

export interface RoleRecord {
  name: string
  permissions?: string[]
  /** The servers for which the role counts; none means all. */
  servers?: ServerId[]
}

/** What a user did. */
export interface AuditEvent {
  /** In seconds since 1970. */
  date?: number
  action?: string
  user?: string
  session?: string
  ip_address?: string
  parameters?: unknown
}

/** A part of the host with servers, users and a system account of its own. */
export interface UserSpace {
  id: string
  system_username?: string
  system_password?: string
  system_folder?: string
}

export interface UserActions {
  list_users: { send: NoParameters; reply: { parameters?: { users?: UserRecord[] } } }
  /** The agent makes up the password and tells it this once. */
  create_user: { send: { username: string; quillet_binding: null }; reply: { password?: string } }
  delete_user: { send: { username: string }; reply: unknown }
  user_give_roles: { send: { username: string; roles: string[] }; reply: unknown }
  user_revoke_roles: { send: { username: string; roles: string[] }; reply: unknown }
  /** For another user's password. */
  user_password: { send: { user: string; password: string }; reply: unknown }
  /** For the own password. */
  password: { send: { target_user: string; password: string }; reply: unknown }

  list_permissions: { send: NoParameters; reply: { parameters?: { permissions?: string[] } } }
  list_roles: { send: NoParameters; reply: { parameters?: { roles?: RoleRecord[] } } }
  create_role: { send: { rolename: string; permissions: string[]; quillet_binding: null }; reply: unknown }
  /** Replaces both lists. */
  role_update: { send: { role: string; permissions: string[]; servers: ServerId[] }; reply: unknown }
  delete_role: { send: { rolename: string }; reply: unknown }

  /** `since` is in seconds since 1970. Without a user, the events of all. */
  audit_events: {
    send: { user?: string; days: number; since: number }
    reply: { parameters?: AuditEvent[] }
  }

  list_user_spaces: { send: NoParameters; reply: { parameters?: { user_spaces?: UserSpace[] } } }
  create_user_space: {
    send: { id: string }
    reply: Partial<Omit<UserSpace, 'id'>> & { parameters?: Partial<Omit<UserSpace, 'id'>> }
  }
  remove_user_space: { send: { id: string }; reply: unknown }
  user_space_password_change: { send: { id: string; new_password: string }; reply: unknown }
}
