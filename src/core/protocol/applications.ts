import type { NoParameters } from './envelope'

/** An application that the agent can install beside game servers. */
export interface OfferedApplication {
  name?: string
  version?: string
  /** "database", "ftp" or other. */
  type?: string
  category?: string
  family?: string
  os_availability?: string[]
  os_specifics?: Record<
    string,
    { deprecated?: boolean; unsupported_debian_releases?: (number | string)[]; system_wide?: boolean }
  >
  appKey?: string
}

export interface ApplicationInstance {
  id: string
  details?: {
    app_id?: string
    type?: string
    /** "instance.created", "instance.running", "instance.stopped" or other. */
    state?: string
    version?: string
    application?: { port?: number; root_password?: string; [member: string]: unknown }
    created_at?: string
  }
}

export interface ApplicationActions {
  /** By application, then by version. */
  application_list: {
    send: NoParameters
    reply: { parameters?: { applications?: Record<string, Record<string, OfferedApplication>> } }
  }
  applications: { send: NoParameters; reply: { parameters?: { instances?: ApplicationInstance[] } } }
  application_install: {
    send: { app: string; instance_id: string; port: number; version: string }
    reply: unknown
  }
  application_uninstall: { send: { instance_id: string }; reply: unknown }
  application_start: { send: { instance_id: string }; reply: unknown }
  application_stop: { send: { instance_id: string }; reply: unknown }

  sql_databases_list: {
    send: { instance_id: string }
    reply: { parameters?: { databases?: (string | { name?: string })[] } }
  }
  sql_database_create: { send: { instance_id: string; database_name: string }; reply: unknown }
  sql_database_delete: { send: { instance_id: string; database_name: string }; reply: unknown }
}

/** Agents tell of these when somebody else did something; what they carry differs. */
export type ApplicationMessages = Record<
  'application_update' | 'application_upgrade' | 'application_command' | 'application_commands',
  { parameters?: unknown }
>
