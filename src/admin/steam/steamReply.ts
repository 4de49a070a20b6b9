import type { Answer } from '@/core/protocol/envelope'
import type { SteamAccount } from '@/core/protocol/steam'
import { isPlainObject } from '@/core/values/isPlainObject'

export const STEAM_CHALLENGE_KINDS = ['device_code', 'email_code', 'device_confirmation'] as const
export type SteamChallenge = (typeof STEAM_CHALLENGE_KINDS)[number]

/** What an agent's answer says about its Steam account. */
export type SteamAuthOutcome =
  | { state: 'ready'; account: KnownAccount }
  | { state: 'challenge'; needs: SteamChallenge; account: KnownAccount }
  /** The saved login needs its password again. */
  | { state: 'reauth'; account: KnownAccount }
  | { state: 'signedOut' }

type KnownAccount = ReturnType<typeof normalizeAccount>

/** Agents send numbers where texts belong, and the other way round. */
function normalizeSteamText(value: unknown): string {
  if (typeof value === 'string') return value.trim()
  return typeof value === 'number' && Number.isFinite(value) ? String(value) : ''
}

const normalizeAccount = (account: SteamAccount) => ({
  username: normalizeSteamText(account.username),
  region: normalizeSteamText(account.region),
  expires: typeof account.expires === 'number' && Number.isFinite(account.expires) ? account.expires : 0,
  needs: normalizeSteamText(account.needs),
  reason: normalizeSteamText(account.reason),
  isReady: account.ready === true,
})

const challengeOf = ({ needs }: KnownAccount) => STEAM_CHALLENGE_KINDS.find(kind => kind === needs)

/** Steam's questions can come with the status "error". Undefined when the agent says nothing about an account. */
export function interpretSteamReply(
  reply: Answer<'steam_status' | 'steam_authorize'>,
): SteamAuthOutcome | undefined {
  const output = (reply.parameters as { output?: unknown } | undefined)?.output
  if (!isPlainObject(output)) return undefined

  const account = normalizeAccount(output)
  if (reply.status === 'ok' && account.isReady) return { state: 'ready', account }
  const needs = challengeOf(account)
  if (needs) return { state: 'challenge', needs, account }
  if (account.needs === 'authorize') return { state: 'reauth', account }
  if (reply.status === 'ok' && Array.isArray(output.accounts)) return resolveSteamAccounts(output.accounts)
  return undefined
}

function resolveSteamAccounts(listed: readonly unknown[]): SteamAuthOutcome {
  const accounts = listed.filter(isPlainObject).map(normalizeAccount)
  const ready = accounts.find(({ isReady }) => isReady)
  if (ready) return { state: 'ready', account: ready }
  const asked = accounts.find(challengeOf)
  if (asked) return { state: 'challenge', needs: challengeOf(asked)!, account: asked }
  const [only, ...others] = accounts
  const isStale = only && !others.length && ['expired', 'missing_token'].includes(only.reason)
  return isStale ? { state: 'reauth', account: only } : { state: 'signedOut' }
}
