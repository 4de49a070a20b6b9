import type { NoParameters } from './envelope'
import type { ServerId } from './servers'

export type ModId = string | number

/** An item of the agent's repository, which all servers of a title share. */
export interface RepositoryMod {
  id?: ModId
  name?: string
  version?: string
  /** ISO 8601. */
  updated_at?: string
  downloading?: boolean
  state?: string
}

export interface ModDetails {
  /** Some agents write 1, "1" or "true". */
  downloaded?: boolean | number | string
  /** The parts of a Project Zomboid item, under one of several names. */
  subitems?: unknown
  [member: string]: unknown
}

export interface ModActions {
  /** The agent's repository for a title. */
  title_mods: { send: { title: string | null }; reply: { parameters?: { mods?: RepositoryMod[] } } }
  mod: {
    send: { entity_id: ModId; type?: 'steam' }
    reply: { parameters?: { details?: ModDetails | string; subitems?: unknown }; subitems?: unknown }
  }
  download_mod: { send: { entity_id: ModId; title?: string; source?: 'umod' }; reply: unknown }
  mod_rebuild: { send: { mod: ModId; universe: 'steam'; title?: string }; reply: unknown }
  notify_update_mod: { send: { id: number; title?: string }; reply: unknown }
  /** The outcome is pushed as "workshop_force_result". */
  refresh_workshop_mod: { send: { id: number }; reply: unknown }
  trigger_update_reconciliation: {
    send: NoParameters
    /** `skipped` when a check runs already. */
    reply: { parameters?: { skipped?: boolean } }
  }

  /** Binds a downloaded item to the server. */
  install_mod: {
    send: {
      server: ServerId
      entity_id: ModId
      server_mod: boolean
      universe: 'steam' | 'arma_platform' | 'umod'
      name?: string
      version?: string
      required?: boolean
    }
    reply: unknown
  }
  /** Binds a folder of the server that is no workshop item. */
  add_mod: {
    send: { server: ServerId; mod_name: string; mod_path: string; server_mod: true }
    reply: unknown
  }
  remove_mod: { send: { server: ServerId; entity_id: ModId }; reply: unknown }
  mod_change: {
    send: {
      server: ServerId
      entity_id: ModId
      /** The new place in the load order. */
      hierarchy: number
      server_mod: boolean
      /** The complete list of the parts that are on. */
      subitems?: string[]
    }
    reply: unknown
  }
  server_mods_clear: { send: { server: ServerId }; reply: unknown }
  server_mod_bindings: {
    send: { server: ServerId }
    reply: {
      parameters?: {
        server_mod_bindings?: ModId[]
        /** The version that the server has, by id. */
        versions?: Record<string, string>
        bindings?: unknown[]
      }
    }
  }

  plugin_manager_discover: {
    send: { server: ServerId; name: 'oxide' | 'harmony' }
    reply: { parameters?: { discovered_mods?: number } }
  }
  plugin_manager_install: { send: { server: ServerId; name: 'oxide' }; reply: unknown }
  plugin_manager_update: { send: { server: ServerId; name: 'oxide' }; reply: unknown }
  plugin_manager_uninstall: { send: { server: ServerId; name: 'oxide' }; reply: unknown }
  plugin_manager_set_autoupdate: {
    send: { server: ServerId; name: 'oxide'; auto_update: boolean }
    reply: unknown
  }
}

export interface ModMessages {
  workshop_force_result: { parameters?: { id?: ModId; discovered?: boolean; error?: unknown } }
}
