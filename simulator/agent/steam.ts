/*
 * Answers the requests about the Steam account of an agent from the state in `Steam`. Signing in
 * can take two rounds: the first leaves behind an account that names what it still needs, and the
 * next finds that account by its name and completes it. The self-test passes once an account is
 * ready.
 */
import type { SteamActions, SteamAccount, SteamContentServer } from '@/core/protocol/steam'
import type { ActionsOf } from './actions'
import { Refusal } from './refusal'
import { unixSeconds } from './server'

/** The Steam account of the agent. Signing in takes a password and, when `guard` is set, a code. */
export class Steam {
  accounts: SteamAccount[] = []
  password = 'simulated-steam'
  /** What Steam wants beside the password, and the code that it takes. */
  guard?: { needs: 'device_code' | 'email_code' | 'device_confirmation'; code?: string }
  contentServers: SteamContentServer[] = [
    { host: 'cache1-fra1.steam.example', type: 'CDN', load: 14, cell_id: 5, source_id: 1 },
    { host: 'cache2-fra1.steam.example', type: 'SteamCache', load: 33, cell_id: 5, source_id: 2 },
  ]
  excludedServers: SteamContentServer[] = []
}

export const steamActions: ActionsOf<SteamActions> = {
  steam_status: (_, { agent }) => ({ parameters: { output: { accounts: agent.steam.accounts } } }),

  steam_authorize({ username, password, two_factor_code, auth_code }, { agent }) {
    const { steam } = agent
    const known = steam.accounts.find(account => account.username === username)
    // An account that still needs something skips the password check, so the second round can
    // bring just the code.
    if (!known?.needs && password !== steam.password)
      throw new Refusal('steam-error', 'The password is wrong', {
        parameters: { output: 'Invalid password' },
      })
    // The two-factor code wins when both are sent.
    const code = two_factor_code ?? auth_code
    const isConfirmed = known?.needs === 'device_confirmation'
    // With the guard code "12345", a first call without a code isn't ready, and a second one with
    // "12345" is. A device confirmation counts as given as soon as the same name asks again. A
    // missing code never matches, even if the guard has none either.
    const isReady = !steam.guard || isConfirmed || (code !== undefined && code === steam.guard.code)
    const account: SteamAccount = isReady
      ? { username, region: 'DE', ready: true, expires: unixSeconds(new Date()) + 180 * 86_400 }
      : { username, ready: false, needs: steam.guard!.needs }
    // Stored before the refusal below, because the next call recognises the second round by
    // `needs`. Any earlier account is replaced.
    steam.accounts = [account]
    // Steam's questions come as refusals.
    if (!isReady) throw new Refusal('steam-guard', '', { parameters: { output: account } })
    return { parameters: { output: account } }
  },

  steam_forget(_, { agent }) {
    agent.steam.accounts = []
    return {}
  },

  steam_selftest(_, { agent }) {
    if (!agent.steam.accounts.some(account => account.ready))
      throw new Refusal('steam-error', 'No account is signed in')
    return { parameters: { output: 'The account can download' } }
  },

  list_available_steam_servers: (_, { agent }) => ({ parameters: { servers: agent.steam.contentServers } }),

  list_excluded_steam_servers: (_, { agent }) => ({
    parameters: { excluded_servers: agent.steam.excludedServers },
  }),

  steam_refresh_content_servers() {},
}
