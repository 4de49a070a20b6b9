/*
 * Runs the whole sign-in against a simulated account service and a real token file in a temporary
 * folder. Each test builds managers through startManager, whose fake browser is a fetch that
 * follows redirects back to the loopback listener. Results are read from the mocks, the token file
 * and the requests that the service recorded. Folder and service are new for each test, while the
 * mocks are shared and cleared before it.
 */
import { mkdtemp, readFile, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { AccountService } from '../../../simulator/services/accountService'
import { memoryKeyring } from '../../../simulator/services/keyring'
import { noKeyring } from '../../../simulator/userData'
import { createStoredSecrets } from '../files/storedSecrets'
import { createSignIn } from './signIn'
import { toLogText } from './stepLog'
import { createTokenStore } from './tokenStore'

let folder: string
let service: AccountService
const log = vi.fn()
const sendStatus = vi.fn()
const sendTokensChanged = vi.fn()

beforeEach(async () => {
  vi.clearAllMocks()
  folder = await mkdtemp(join(tmpdir(), 'velmora-sign-in-'))
  service = await new AccountService().start()
})
afterEach(async () => {
  await service.stop()
  await rm(folder, { recursive: true })
})

/**
 * Managers of one test share the token file, so a second call stands for a restart or another
 * instance. Each default keyring is a new one; to read encrypted tokens again, a test must pass
 * the same secrets.
 */
function startManager({ secrets = memoryKeyring(), enabled = true } = {}) {
  return createSignIn({
    config: { enabled, authorizeBase: service.url, apiBase: service.url, clientId: service.clientId },
    tokens: createTokenStore(join(folder, 'oauth_tokens.json'), createStoredSecrets(secrets)),
    log,
    sendStatus,
    sendTokensChanged,
    openAddress: async url => void (await fetch(url)), // the browser follows the service back to the manager
  })
}

async function signIn(secrets = memoryKeyring()) {
  const manager = startManager({ secrets })
  await manager.start()
  // The exchange runs after the listener has answered the browser, so the end of start() doesn't
  // prove that tokens are stored.
  await vi.waitFor(() => expect(sendStatus).toHaveBeenLastCalledWith({ status: 'success' }))
  return manager
}

/**
 * Each new attempt sends "waiting" first, so an error left from an earlier attempt doesn't satisfy
 * this wait.
 */
const lastStatus = () => vi.waitFor(() => expect(sendStatus.mock.lastCall?.[0].status).toBe('error'))

describe('signing in', () => {
  it.each([false, true])('lasts over a restart until the operator signs out (wrapped: %s)', async wrapped => {
    service.wrapsReplies = wrapped
    const secrets = memoryKeyring()
    await signIn(secrets)
    expect(sendTokensChanged).toHaveBeenCalledWith({ hasTokens: true })

    // A new manager with the same file and keyring has nothing in memory, so the tokens must come
    // from the file.
    const restarted = startManager({ secrets })
    expect(await restarted.getUserInfo()).toEqual({ account: service.account })

    await restarted.signOut()
    expect(service.isAnyoneSignedIn).toBe(false)
    expect(await restarted.hasTokens()).toBe(false)
    await expect(restarted.getUserInfo()).rejects.toThrow('Not authenticated')
  })

  it('opens nothing while it is disabled', async () => {
    await startManager({ enabled: false }).start()
    expect(service.requests).toEqual([])
    expect(sendStatus).not.toHaveBeenCalled()
  })

  it('refuses returns that belong to no attempt, and tells the page', async () => {
    const manager = startManager()
    const returnWith = async (query: string) => {
      // A plain 200 doesn't redirect, so the fake browser stops there and the listener still waits
      // for the return that the test makes itself.
      service.replies['/oauth/authorize'] = { status: 200 }
      await manager.start()
      // The listener's port differs between attempts, so the address is taken from the latest
      // logged one.
      const opened = log.mock.calls.findLast(([step]) => step === 'open authorize url')?.[1]
      const callback = opened.parameters.redirect_uri
      // What a web page in the same browser may try: other paths, and the right one as a part of itself.
      const { origin } = new URL(callback)
      expect((await fetch(`${origin}/favicon.ico`)).status).toBe(404)
      // Such a path must be turned away before it is parsed: new URL throws on "//".
      expect((await fetch(`${origin}//`)).status).toBe(404)
      const asImage = { headers: { 'Sec-Fetch-Dest': 'image' } }
      expect((await fetch(`${callback}?error=no`, asImage)).status).toBe(404)
      // 737,280 characters, far above Node's default header limit, so this passes only with the
      // larger maxHeaderSize of the listener.
      const withCookies = { headers: { cookie: 'a='.padEnd(180 * 4_096, 'b') } } // of other programs at this address
      const answer = await fetch(callback + query, withCookies)
      // The page says this for every return, since it is sent before the query is looked at; the
      // outcome goes through sendStatus.
      expect(await answer.text()).toContain('Authorization complete.')
      await lastStatus()
      return sendStatus.mock.lastCall?.[0].message
    }

    expect(await returnWith('?code=stolen&state=guessed')).toBe(
      'Session expired. Please try signing in again.',
    )
    expect(await returnWith('?state=only')).toBe('Invalid callback: missing authorization code or state.')
    expect(await returnWith('?error=access_denied&error_description=You+said+no')).toBe('You said no')
    expect(await manager.hasTokens()).toBe(false)
  })

  it('shows why the service gave no tokens', async () => {
    service.replies['/v1/oauth2/token'] = { status: 500, body: { message: 'Out of order' } }
    await startManager().start()
    await lastStatus()
    expect(sendStatus).toHaveBeenLastCalledWith({ status: 'error', message: 'Out of order' })
  })
})

describe('an access token that ended', () => {
  it('is renewed once for all requests that meet it', async () => {
    const manager = await signIn()
    service.expireAccessTokens()
    const answers = await Promise.all([manager.getUserInfo(), manager.getUserInfo(), manager.getUserInfo()])
    expect(answers).toHaveLength(3)
    // Later callers either join the running refresh or find its result in the store, so the
    // refresh token is sent once.
    expect(service.requests.filter(({ form }) => form.grant_type === 'refresh_token')).toHaveLength(1)
  })

  it('is renewed before the request when it ends within five minutes', async () => {
    // The margin is 300 seconds, so a token that lasts 299 is due for renewal as soon as it is
    // stored.
    service.expiresIn = 299
    const manager = await signIn()
    await manager.getUserInfo()
    expect(service.requests.map(({ path }) => path).slice(-2)).toEqual([
      '/v1/oauth2/token',
      '/v1/oauth2/userinfo',
    ])
  })

  it.each([
    ['keeps the operator signed in while the service is in trouble', { error: 'server_error' }, true],
    ['keeps the operator signed in when the reply lacks a token', {}, true],
    ['ends the sign-in when the grant is not valid any more', { error: 'invalid_grant' }, false],
  ])('%s', async (_case, body, staysSignedIn) => {
    const manager = await signIn()
    service.expireAccessTokens()
    // The empty body goes out with status 200 to reach the check for a missing access_token; the
    // two errors come with 400.
    service.replies['/v1/oauth2/token'] = { status: 'error' in body ? 400 : 200, body }
    await expect(manager.getUserInfo()).rejects.toThrow()
    expect(await manager.hasTokens()).toBe(staysSignedIn)
  })
})

it('gives the token to no address but those of the account service', async () => {
  const manager = await signIn()
  const stranger = await new AccountService().start()
  try {
    // The second service has an origin of its own, which is neither the API's nor the sign-in
    // page's.
    service.replies['/v1/oauth2/userinfo'] = { status: 302, headers: { Location: `${stranger.url}/v1/me` } }
    await expect(manager.getUserInfo()).rejects.toThrow('UserInfo failed')
    // The error alone could come after the token was sent; the empty list shows that no request
    // went there.
    expect(stranger.requests).toEqual([])
  } finally {
    await stranger.stop()
  }
})

it('signs out here also when the service cannot be told', async () => {
  const manager = await signIn()
  await service.stop()
  await expect(manager.signOut()).rejects.toThrow()
  expect(await manager.hasTokens()).toBe(false)
  expect(sendTokensChanged).toHaveBeenLastCalledWith({ hasTokens: false })
  // Running again, because afterEach stops it.
  await service.start()
})

it('signs out also while the keyring is locked', async () => {
  const secrets = memoryKeyring()
  await signIn(secrets)
  // Without the keyring the tokens can't be read, so revoking is skipped, but the file is deleted
  // all the same.
  await startManager({ secrets: noKeyring }).signOut()
  // Asked with the keyring that can decrypt them: the tokens are gone, not just unreadable.
  expect(await startManager({ secrets }).hasTokens()).toBe(false)
})

it('stores tokens encrypted, or where no keyring runs for the own account only', async () => {
  const path = join(folder, 'oauth_tokens.json')
  await signIn()
  expect(await readFile(path, 'utf8')).not.toContain('accessToken')

  await signIn(noKeyring)
  expect(JSON.parse(await readFile(path, 'utf8'))).toHaveProperty('accessToken')
  // The default keyring here is a new one, which doesn't matter for a file in plain JSON.
  expect(await startManager().hasTokens()).toBe(true) // also once there is a keyring
  // The mask covers the rights of group and others: 0o600 gives 0, while 0o644 would give 0o044.
  if (process.platform !== 'win32') expect((await stat(path)).mode & 0o077).toBe(0)
})

it('logs no secret of the whole road', async () => {
  const manager = await signIn()
  service.expireAccessTokens()
  await manager.getUserInfo()
  await manager.signOut()

  // The mock receives the raw details, so they pass through toLogText here as they do in the real
  // log.
  const logged = log.mock.calls.map(([step, details]) => toLogText({ step, details })).join('\n')
  const secrets = service.requests.flatMap(({ form }) => [
    form.code,
    form.code_verifier,
    form.refresh_token,
    form.token,
  ])
  // Exchange, refresh and revocation send at least four secrets: code, verifier, refresh token and
  // revoked token. Fewer would mean that a step didn't run and the checks below prove little.
  expect(secrets.filter(Boolean).length).toBeGreaterThan(3)
  for (const secret of secrets.filter(Boolean)) expect(logged).not.toContain(secret)
  for (const secret of service.issuedTokens) expect(logged).not.toContain(secret)
})
