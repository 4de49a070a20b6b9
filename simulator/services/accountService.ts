/*
 * Runs a local HTTP server that plays an OAuth code flow with PKCE, keeping its state in memory.
 * The authorize path stores a grant under a new code and redirects with it; the token path trades
 * that code, or a refresh token, for a new pair of tokens; the userinfo path takes a current
 * access token. The handler records a request first, then sends the canned reply for its path or
 * lets `answer` route it. `start` has to finish before `url` is of use, as the port is known from
 * then on.
 */
import { createHash, randomUUID } from 'node:crypto'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'

interface Reply {
  status: number
  body?: object
  headers?: Record<string, string>
}

interface Grant {
  clientId: string
  redirectUri: string
  challenge: string
}

const invalidGrant: Reply = {
  status: 400,
  body: { error: 'invalid_grant', error_description: 'The grant is not valid any more' },
}

/**
 * The maker's account site and API. Whoever asks is signed in as `account` at once; codes, verifiers and
 * tokens are checked for real, and each of them serves once.
 */
export class AccountService {
  readonly clientId = '0123456789abcdef01234567'
  account = 'robin@example.com'
  /** Seconds that new access tokens are good for. */
  expiresIn = 3_600
  /** Some versions of the service wrap their replies in `data`. */
  wrapsReplies = false
  /** Answers the next requests to a path differently. */
  readonly replies: Record<string, Reply> = {}
  readonly requests: { path: string; form: Record<string, string> }[] = []
  readonly issuedTokens: string[] = []
  url = ''

  private readonly codes = new Map<string, Grant>()
  private readonly accessTokens = new Set<string>()
  private readonly refreshTokens = new Set<string>()

  private readonly web = createServer(async (request, response) => {
    // `request.url` holds a path and query, so the base set by `start` is needed to parse it.
    const address = new URL(request.url ?? '/', this.url)
    const form = Object.fromEntries(new URLSearchParams(await text(request)))
    // Recorded before the reply is chosen, so requests that get a canned reply are listed, too.
    this.requests.push({ path: address.pathname, form })
    // A canned reply is found by path alone, whatever the method, and stays until it is removed
    // from `replies`. Meanwhile `answer` doesn't run for that path, so no code or token is issued
    // or used up.
    const { status, body, headers } = this.replies[address.pathname] ?? this.answer(address, form, request)
    response.writeHead(status, { 'Content-Type': 'application/json', ...headers })
    response.end(JSON.stringify(body ?? {}))
  })

  async start(): Promise<this> {
    // Port 0 lets the system pick a free one, so several instances can run side by side.
    await new Promise<void>(done => this.web.listen(0, '127.0.0.1', done))
    this.url = `http://127.0.0.1:${(this.web.address() as AddressInfo).port}`
    return this
  }

  async stop() {
    // Without this, `close` would wait for connections that are still open.
    this.web.closeAllConnections()
    await new Promise(done => this.web.close(done))
  }

  /** Access tokens end before their time, as after a change of the password. */
  expireAccessTokens() {
    // Refresh tokens stay, so a client can still get a new pair.
    this.accessTokens.clear()
  }

  get isAnyoneSignedIn() {
    return this.refreshTokens.size > 0
  }

  private answer(address: URL, form: Record<string, string>, request: IncomingMessage): Reply {
    switch (`${request.method} ${address.pathname}`) {
      case 'GET /oauth/authorize':
        return this.authorize(Object.fromEntries(address.searchParams))
      case 'POST /v1/oauth2/token':
        return form.grant_type === 'refresh_token' ? this.refresh(form) : this.exchange(form)
      case 'POST /v1/oauth2/revoke':
        this.refreshTokens.delete(form.token ?? '')
        return { status: 200 }
      case 'GET /v1/oauth2/userinfo': {
        // A missing header becomes the text "undefined", which isn't the scheme "Bearer" and ends
        // in 401.
        const [scheme, token = ''] = String(request.headers['x-authorization']).split(' ')
        const isValid = scheme === 'Bearer' && this.accessTokens.has(token)
        return isValid ? { status: 200, body: { account: this.account } } : { status: 401 }
      }
      default:
        return { status: 404 }
    }
  }

  private authorize(query: Record<string, string>): Reply {
    const {
      client_id,
      redirect_uri = '',
      code_challenge,
      code_challenge_method,
      response_type,
      state,
    } = query
    const isValid =
      client_id === this.clientId &&
      response_type === 'code' &&
      code_challenge &&
      code_challenge_method === 'S256' &&
      /^http:\/\/127\.0\.0\.1:\d+\/callback$/.test(redirect_uri)
    if (!isValid) return { status: 400, body: { error: 'invalid_request' } }

    const code = randomUUID()
    this.codes.set(code, { clientId: client_id, redirectUri: redirect_uri, challenge: code_challenge })
    const location = `${redirect_uri}?${new URLSearchParams({ code, state: state ?? '' })}`
    return { status: 302, headers: { Location: location } }
  }

  private exchange({
    code = '',
    client_id,
    redirect_uri,
    code_verifier = '',
  }: Record<string, string>): Reply {
    const grant = this.codes.get(code)
    // The code goes before the checks, so an attempt with a wrong verifier uses it up as well.
    this.codes.delete(code)
    const challenge = createHash('sha256').update(code_verifier).digest('base64url')
    // For an unknown code the left sides are undefined. The computed challenge is a string, so the
    // last comparison fails even if the client sent neither id nor URI.
    const isValid =
      grant?.clientId === client_id && grant?.redirectUri === redirect_uri && grant?.challenge === challenge
    return isValid ? this.issue() : invalidGrant
  }

  private refresh({ refresh_token = '', client_id }: Record<string, string>): Reply {
    // `delete` tells whether the token was there, which checks it and uses it up in one step. With
    // a wrong client id it isn't reached, and the token stays valid.
    const isValid = client_id === this.clientId && this.refreshTokens.delete(refresh_token)
    return isValid ? this.issue() : invalidGrant
  }

  private issue(): Reply {
    const access_token = randomUUID()
    const refresh_token = randomUUID()
    this.issuedTokens.push(access_token, refresh_token)
    this.accessTokens.add(access_token)
    this.refreshTokens.add(refresh_token)
    const body = { access_token, refresh_token, expires_in: this.expiresIn, scope: 'identify' }
    return { status: 200, body: this.wrapsReplies ? { data: body } : body }
  }
}
