import type { NoParameters } from './envelope'

/** The Steam account with which an agent downloads. */
export interface SteamAccount {
  username?: string
  region?: string
  /** In seconds since 1970. */
  expires?: number
  ready?: boolean
  /** What Steam still wants: "device_code", "email_code", "device_confirmation" or "authorize". */
  needs?: string
  reason?: string
}

/** A server from which Steam content comes. */
export interface SteamContentServer {
  host?: string | number
  type?: string | number
  load?: string | number
  cell_id?: string | number
  source_id?: string | number
}

/** One account, a list of them, or a message. */
interface SteamOutput {
  parameters?: { output?: SteamAccount | { accounts?: SteamAccount[] } | string }
}

export interface SteamActions {
  steam_status: { send: NoParameters; reply: SteamOutput }
  steam_authorize: {
    send: { username?: string; password?: string; two_factor_code?: string; auth_code?: string }
    reply: SteamOutput
  }
  steam_forget: { send: { username?: string }; reply: SteamOutput }
  steam_selftest: { send: NoParameters; reply: SteamOutput }
  list_available_steam_servers: {
    send: NoParameters
    reply: { parameters?: { servers?: SteamContentServer[] } }
  }
  list_excluded_steam_servers: {
    send: NoParameters
    reply: { parameters?: { excluded_servers?: SteamContentServer[] } }
  }
  steam_refresh_content_servers: { send: NoParameters; reply: unknown }
}
