/** How a Windows agent is set up to run servers in a desktop session. */
interface InteractiveSettings {
  session_username?: string
  start_server_interactive?: boolean
  user_is_admin?: boolean
}

export interface InteractiveReadiness {
  ready: boolean
  warnings: {
    code: 'missing_session_username' | 'start_non_interactive' | 'user_not_admin'
    severity: 'warning'
  }[]
}

/** Whether servers can run in a desktop session of their Windows host, and what is in the way. */
export function evaluateWindowsInteractive(
  state: InteractiveSettings | null | undefined,
): InteractiveReadiness {
  if (!state || typeof state !== 'object')
    return { ready: false, warnings: [warning('missing_session_username')] }

  const { session_username, start_server_interactive, user_is_admin } = state
  const hasUser = typeof session_username === 'string' && session_username.trim() !== ''
  const warnings: InteractiveReadiness['warnings'] = []
  if (!hasUser) warnings.push(warning('missing_session_username'))
  if (start_server_interactive !== true) warnings.push(warning('start_non_interactive'))
  if (hasUser && user_is_admin === false) warnings.push(warning('user_not_admin'))
  return { ready: hasUser && start_server_interactive === true && user_is_admin === true, warnings }
}

const warning = (code: InteractiveReadiness['warnings'][number]['code']) =>
  ({ code, severity: 'warning' }) as const
