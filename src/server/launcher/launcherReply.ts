/** What the server list answers about a DayZ server. */
export interface LauncherReply {
  /** 0 when the server is listed. */
  status?: unknown
  error?: unknown
  result?: unknown
}

export interface LauncherAnswer {
  /** None when the list wasn't asked. */
  httpStatus?: number
  payload?: unknown
  /** Why there is no good answer. */
  failure?: string
}

interface ListedServer {
  name?: string | null
  players?: number | null
  maxPlayers?: number | null
  map?: string
  version?: string
  environment?: string | null
  endpoint?: { ip?: string; port?: number } | null
}

/** "idle" stands for an answer that says neither. */
type LauncherOutcome = 'success' | 'error' | 'idle'

export function judgeAnswer({ payload, failure }: LauncherAnswer) {
  const { status, error, result } = (payload ?? {}) as LauncherReply
  const isListed = !failure && status === 0
  const outcome: LauncherOutcome = isListed
    ? 'success'
    : failure || typeof status === 'number'
      ? 'error'
      : 'idle'
  return {
    outcome,
    listed: status === 0 && typeof result === 'object' ? (result as ListedServer | null) : null,
    apiError: outcome === 'error' && !failure && typeof error === 'string' ? error : '',
  }
}
