import { expect, it } from 'vitest'
import { evaluateWindowsInteractive } from './interactiveReadiness'

it.each([
  [null, false, ['missing_session_username']],
  [{ session_username: ' ', start_server_interactive: true }, false, ['missing_session_username']],
  [{ session_username: 'op', user_is_admin: false }, false, ['start_non_interactive', 'user_not_admin']],
  [{ session_username: 'op', start_server_interactive: true }, false, []],
  [{ session_username: 'op', start_server_interactive: true, user_is_admin: true }, true, []],
])('%j is ready: %s', (state, ready, codes) => {
  const result = evaluateWindowsInteractive(state)
  expect([result.ready, result.warnings.map(({ code }) => code)]).toEqual([ready, codes])
})
