/*
 * Sends requests with the stored access token and renews it when it nears its end or the service
 * answers 401. A request reads the tokens, refreshes them if due, goes out, and after a 401 is
 * sent once more with a renewed token. Reading the user info builds on this and follows at most
 * one redirect by hand, after checking its target. The token store is the shared state: it is read
 * again around each refresh, because it can change while a reply is awaited.
 */
import type { AccountUserInfo } from '@/bridge/channels'
import type { SignInContext } from './startAuth'
import { describeAddress, describeReply } from './stepLog'
import { describeOAuthError, fetchFromAccount, postForm, readTokenReply } from './tokenRequests'
import type { TokenSet } from './tokenStore'
import { MINUTE } from '../time'

/**
 * With expiresAt at 12:00, requests from 11:55 on refresh first.
 */
const TOKEN_REFRESH_MARGIN_MS = 5 * MINUTE
const USER_INFO_PATH = '/v1/oauth2/userinfo'

/** Requests in the name of the signed-in operator. */
export function createAuthClient({ config, tokens, log }: SignInContext) {
  /** A refresh token serves once, so overlapping requests share one refresh. */
  let refreshing: Promise<TokenSet> | undefined

  function refreshAccessToken(current: TokenSet) {
    // The slot is filled before anything is awaited, so a second caller gets the same promise. It
    // is emptied after success and failure alike; a rejection left in it would fail every later
    // refresh.
    refreshing ??= refresh(current).finally(() => (refreshing = undefined))
    return refreshing
  }

  /** What another request, or another instance of the manager, has stored meanwhile. */
  async function findNewer(current: TokenSet) {
    const stored = await tokens.getTokens()
    return stored && stored.accessToken !== current.accessToken ? stored : null
  }

  async function refresh(current: TokenSet): Promise<TokenSet> {
    // A request whose 401 comes in after a shared refresh has ended finds a different access token
    // here and takes it, without spending the new refresh token.
    const newer = await findNewer(current)
    if (newer) return newer
    const form = { grant_type: 'refresh_token', refresh_token: current.refreshToken }
    const { response, body } = await postForm(config, 'token', form, log, 'refresh')

    if (body?.error === 'invalid_grant') {
      // The refusal can mean that another instance used this refresh token first, so its result is
      // looked for before the tokens are cleared.
      const stored = await findNewer(current)
      if (stored) return stored
      await tokens.clearTokens()
      throw new Error(String(body.error_description || 'Session expired'))
    }
    // Anything else may pass, so the operator stays signed in.
    if (!response.ok || body?.error)
      throw new Error(body ? describeOAuthError(body) : `The account service answered ${response.status}`)
    const reply = readTokenReply(body)
    if (!reply) throw new Error('Token response missing access_token')
    if (!(await tokens.getTokens())) throw new Error('Not authenticated') // signed out meanwhile
    // The reply's refresh token is an empty string when the service sent none; the old one then
    // stays in use.
    return tokens.storeTokens({ ...reply, refreshToken: reply.refreshToken || current.refreshToken })
  }

  async function fetchWithAuth(path: string, init: RequestInit = {}): Promise<Response> {
    let current = await tokens.getTokens()
    if (!current) throw new Error('Not authenticated')
    if (Date.now() >= current.expiresAt - TOKEN_REFRESH_MARGIN_MS) current = await refreshAccessToken(current)

    log('authenticated request', { path })
    const response = await fetchWithToken(config.apiBase + path, current, init)
    if (response.status !== 401) return response

    log('authenticated request unauthorized, refreshing')
    current = await refreshAccessToken(current)
    log('authenticated request retry', { path })
    // A second 401 goes back to the caller as it is, so there is no loop.
    return fetchWithToken(config.apiBase + path, current, init)
  }

  /** The service may answer from another of its addresses; the token goes to no other. */
  async function followUserInfoRedirect(location: string): Promise<Response> {
    const from = config.apiBase + USER_INFO_PATH
    // A relative Location such as /v1/me resolves against the userinfo address.
    const target = new URL(location, from)
    log('userinfo redirect', { from, to: describeAddress(target.href) })
    const ownOrigins = [config.apiBase, config.authorizeBase].map(address => new URL(address).origin)
    if (!ownOrigins.includes(target.origin))
      throw new Error(`UserInfo failed: the account service redirects to ${target.origin}`)

    const current = await tokens.getTokens()
    if (!current) throw new Error('Not authenticated')
    log('userinfo redirect request')
    return fetchWithToken(target.href, current)
  }

  async function readUserInfo(response: Response, step: string): Promise<AccountUserInfo> {
    const text = await response.text()
    const account = parseJson(text)
    const reply = describeReply(response, account ?? text)
    log(`${step} response`, reply)
    if (!response.ok) {
      log(`${step} failed`, { status: reply.status, body: reply.body })
      throw new Error(`UserInfo failed: ${response.status}`)
    }
    if (account === null || typeof account !== 'object')
      throw new Error('UserInfo failed: the reply is no JSON')
    return account as AccountUserInfo
  }

  return {
    fetchWithAuth,

    async getUserInfo(): Promise<AccountUserInfo> {
      const response = await fetchWithAuth(USER_INFO_PATH)
      // Redirects show up as 3xx replies because fetchWithToken asks for manual handling. One
      // without a Location goes to readUserInfo, which rejects it as not ok.
      const isRedirect = response.status >= 300 && response.status < 400
      const location = isRedirect && response.headers.get('Location')
      if (!location) return readUserInfo(response, 'userinfo')

      log('userinfo response', describeReply(response, await response.text()))
      return readUserInfo(await followUserInfoRedirect(location), 'userinfo redirect')
    },
  }
}

function fetchWithToken(url: string, { accessToken }: TokenSet, init: RequestInit = {}) {
  // A copy, so the caller's own headers stay unchanged for a retry.
  const headers = new Headers(init.headers)
  headers.set('X-Authorization', `Bearer ${accessToken}`)
  return fetchFromAccount(url, { ...init, headers, redirect: 'manual' })
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}
