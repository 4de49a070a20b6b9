import { createHash, randomBytes } from 'node:crypto'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { OAuthFlowStatus } from '@/bridge/channels'
import { maxHeaderSize } from '../headerSize'
import type { AccountService } from '../outside/addresses'
import { handleOAuthCallback } from './handleCallback'
import { describeAddress, type LogOAuthStep } from './stepLog'
import type { TokenStore } from './tokenStore'

export interface SignInContext {
  config: AccountService
  tokens: TokenStore
  log: LogOAuthStep
  sendStatus(status: OAuthFlowStatus): void
  sendTokensChanged(change: { hasTokens: boolean }): void
  /** Opens an address in the operator's browser. */
  openAddress(url: string): Promise<void>
}

/** One started attempt. The browser comes back with its state; only this run knows the verifier. */
export interface AuthSession {
  codeVerifier: string
  state: string
  redirectUri: string
}

const completionPage = `<!doctype html>
<html lang="en">
  <meta charset="utf-8" />
  <title>Velmora Manager</title>
  <body style="font-family: sans-serif; text-align: center; padding-top: 20vh">
    <h1>Authorization complete.</h1>
    <p>You can close this tab.</p>
    <script>close()</script>
  </body>
</html>`

/** Sends the operator's browser to the account site and waits on the loopback address for its return. */
export async function startOAuthFlow(context: SignInContext, authSessions: Map<string, AuthSession>) {
  const { config, log, sendStatus } = context
  log('start', { ...config, scope: 'identify' })
  if (!config.enabled) {
    log('start aborted', 'OAuth is disabled')
    return
  }

  let redirectUri: string
  try {
    redirectUri = await listenForCallback(context, authSessions)
  } catch (cause) {
    sendStatus({ status: 'error', message: (cause as Error).message })
    return
  }
  log('local callback listener', redirectUri)

  const codeVerifier = randomBytes(32).toString('base64url')
  const state = randomBytes(24).toString('base64url')
  authSessions.set(state, { codeVerifier, state, redirectUri })

  const query = new URLSearchParams({
    client_id: config.clientId,
    redirect_uri: redirectUri,
    response_type: 'code',
    scope: 'identify',
    state,
    code_challenge: createHash('sha256').update(codeVerifier).digest('base64url'),
    code_challenge_method: 'S256',
  })
  const address = `${config.authorizeBase}/oauth/authorize?${query}`
  log('open authorize url', describeAddress(address))
  sendStatus({ status: 'waiting' })
  await context.openAddress(address)
}

/** Resolves with the address that the browser shall return to. The first return ends the listener. */
function listenForCallback(context: SignInContext, authSessions: Map<string, AuthSession>) {
  const { log } = context
  return new Promise<string>((resolve, reject) => {
    let redirectUri = ''
    const listener = createServer({ maxHeaderSize }, (request, response) => {
      response.setHeader('Connection', 'close')
      if (!isReturn(request)) {
        response.writeHead(404).end()
        return
      }
      response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(completionPage)
      listener.close()

      const address = new URL(request.url!, redirectUri)
      log('callback received', describeAddress(address.href))
      handleOAuthCallback(address, context, authSessions).catch(cause =>
        log('callback handler threw', (cause as Error).message),
      )
    })
    listener.on('error', reject)
    listener.listen(0, '127.0.0.1', () => {
      redirectUri = `http://127.0.0.1:${(listener.address() as AddressInfo).port}/callback`
      resolve(redirectUri)
    })
    listener.unref() // a browser that never returns doesn't keep the manager from ending
  })
}

/** Any web page can send requests here behind the operator's back; only going to the address counts as a return. */
function isReturn({ url = '', headers }: IncomingMessage) {
  const isVisit = (headers['sec-fetch-dest'] ?? 'document') === 'document'
  return isVisit && /^\/callback(\?|$)/.test(url)
}
