import type { ShellWindow } from '../shell/shell'

export type LogOAuthStep = (step: string, details?: unknown) => void

/**
 * Values that never reach a log, by the name they travel under; a redirection's location may hold any of them.
 * Whether they were there may be told.
 */
const SECRET_NAMES =
  /^(access_?token|refresh_?token|id_?token|token|code|code_?verifier|(x-)?authorization|(set-)?cookie|location)$/i

/** Logs each step of signing in, here and in the page's console, where the operator can see it. */
export function createStepLog(windows: () => ShellWindow[]): LogOAuthStep {
  return (step, details) => {
    const text = toLogText(details === undefined ? step : { step, details })
    console.log('[OAuth]', text)
    windows()
      .at(0)
      ?.evaluate(`console.log('[OAuth]', ${text})`)
      .catch(() => {}) // the window may be closing
  }
}

/** JSON without secrets, whatever the value holds. */
export function toLogText(value: unknown): string {
  const seen = new Set<unknown>()
  try {
    return JSON.stringify(value, (name, inner: unknown) => {
      if (SECRET_NAMES.test(name) && inner !== undefined && inner !== null) return Boolean(inner)
      if (typeof inner === 'bigint') return String(inner)
      if (typeof inner === 'object' && inner !== null) {
        if (seen.has(inner)) return '[Circular]'
        seen.add(inner)
      }
      return inner
    })
  } catch (cause) {
    return JSON.stringify({ serializeError: (cause as Error).message })
  }
}

/** What the log tells about a reply. A body that is no JSON could hide a secret anywhere. */
export function describeReply(response: Response, body: unknown) {
  return {
    status: response.status,
    statusText: response.statusText,
    redirected: response.redirected,
    headers: Object.fromEntries(response.headers),
    body: typeof body === 'string' ? `${body.length} characters` : body,
  }
}

/** An address with its query as names and values, so that secrets in it can be left out. */
export function describeAddress(address: string) {
  const { origin, pathname, searchParams } = new URL(address)
  return { address: origin + pathname, parameters: Object.fromEntries(searchParams) }
}
