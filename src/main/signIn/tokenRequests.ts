/*
 * Carries the HTTP side of the OAuth calls: posting a form, reading the reply and turning errors
 * into text for the operator. postForm doesn't throw on an error status; callers check the
 * response and body, then pass the body to readTokenReply or describeOAuthError.
 */
import type { AccountService } from '../outside/addresses'
import { describeReply, type LogOAuthStep } from './stepLog'
import { SECOND } from '../time'

const REQUEST_TIMEOUT_MS = 30 * SECOND

export function fetchFromAccount(url: string, init: RequestInit = {}) {
  // The signal also covers reading the body, so a reply that stalls midway is aborted too.
  return fetch(url, { ...init, signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS) })
}

/** Posts a form to one of the service's OAuth endpoints and reads the reply, which should be JSON. */
export async function postForm(
  config: AccountService,
  endpoint: 'token' | 'revoke',
  form: Record<string, string>,
  log: LogOAuthStep,
  step: string,
) {
  // The form goes to the log function with its secrets; leaving them out is that function's task.
  log(`${step} request`, form)
  const response = await fetchFromAccount(`${config.apiBase}/v1/oauth2/${endpoint}`, {
    method: 'POST',
    body: new URLSearchParams({ ...form, client_id: config.clientId }),
  })
  // A body can be read once only, so the text is kept for replies that don't parse.
  const text = await response.text()
  const body = parseObject(text)
  log(`${step} response`, describeReply(response, body ?? text))
  return { response, body, text }
}

function parseObject(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text)
    // JSON such as 42 or "ok" counts as no body.
    return value !== null && typeof value === 'object' ? (value as Record<string, unknown>) : null
  } catch {
    return null
  }
}

/** The fields of a token reply, which some services wrap in `data`. */
export function readTokenReply(body: Record<string, unknown> | null) {
  const { data } = body ?? {}
  const reply = (data !== null && typeof data === 'object' ? data : (body ?? {})) as Record<string, unknown>
  // A lifetime of "600" becomes 600; a missing, zero or unreadable one becomes 3,600 seconds.
  const { access_token, refresh_token, expires_in, scope } = reply
  if (typeof access_token !== 'string' || !access_token) return null
  return {
    accessToken: access_token,
    refreshToken: typeof refresh_token === 'string' ? refresh_token : '',
    expiresIn: Number(expires_in) || 3_600,
    scope: typeof scope === 'string' ? scope : '',
  }
}

export function describeOAuthError(value: unknown): string {
  if (value === undefined || value === null) return 'Unknown error'
  if (typeof value === 'string') return value
  if (typeof value === 'object') {
    const { error_description, error, message } = value as Record<string, unknown>
    const told = error_description || error || message || value
    // An error that is an object, such as {"code":5}, is shown as JSON.
    return typeof told === 'string' ? told : JSON.stringify(told)
  }
  return JSON.stringify(value)
}
