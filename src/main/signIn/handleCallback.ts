/*
 * Handles the address that the browser came back to, from its query to stored tokens. An error in
 * the query or a missing code or state ends it early; otherwise the state picks the session whose
 * verifier and redirect address go into the exchange. The page hears of success only after the
 * tokens are stored.
 */
import type { AuthSession, SignInContext } from './startAuth'
import { describeOAuthError, postForm, readTokenReply } from './tokenRequests'

/** The browser has returned: exchanges its code for tokens and tells the page how it went. */
export async function handleOAuthCallback(
  address: URL,
  context: SignInContext,
  authSessions: Map<string, AuthSession>,
) {
  const { log, sendStatus } = context
  const fail = (message: string) => sendStatus({ status: 'error', message })
  const { code, state, error, error_description } = Object.fromEntries(address.searchParams)
  log('exchange callback parsed', { code, state, error, error_description })

  if (error) {
    log('authorization error', { error, error_description })
    // The description wins over the bare code: access_denied with "You said no" shows "You said
    // no".
    return fail(error_description || error)
  }
  if (!code || !state) {
    log('callback missing code or state', { hasCode: Boolean(code), hasState: Boolean(state) })
    return fail('Invalid callback: missing authorization code or state.')
  }
  const session = authSessions.get(state)
  // Removed before the exchange, so a state serves once even if the exchange fails.
  authSessions.delete(state)
  if (!session) {
    log('invalid or expired state', { state })
    return fail('Session expired. Please try signing in again.')
  }

  try {
    await exchangeCode(code, session, context)
  } catch (cause) {
    const { message } = cause as Error
    log('callback error', message)
    fail(message)
    // The page has been told; the listener that called this logs the rejection.
    throw cause
  }
  sendStatus({ status: 'success' })
  context.sendTokensChanged({ hasTokens: true })
}

async function exchangeCode(code: string, session: AuthSession, { config, tokens, log }: SignInContext) {
  const form = {
    grant_type: 'authorization_code',
    code,
    redirect_uri: session.redirectUri,
    code_verifier: session.codeVerifier,
  }
  const { response, body, text } = await postForm(config, 'token', form, log, 'token exchange')

  if (!response.ok) {
    log('token exchange failed', { status: response.status, body })
    // A body that is no JSON object is shown as its text wrapped in _raw.
    throw new Error(describeOAuthError(body ?? { _raw: text }))
  }
  // An error can also come with a 2xx status.
  if (body?.error) {
    log('token response error', body)
    throw new Error(describeOAuthError(body))
  }
  const reply = readTokenReply(body)
  if (!reply) throw new Error('Token response missing access_token')
  await tokens.storeTokens(reply)
  log('tokens stored')
}
