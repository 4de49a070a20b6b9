import type { Failure } from '../protocol/envelope'
import { translate } from '../texts/texts'

/** Why an agent didn't do something, as a sentence for the operator; the agent's own words where it gave some. */
export function reasonOf({ error, details, mayBeDone }: Failure): string {
  if (mayBeDone) return details || translate('errors.agent_unsure')
  if (error === 'unsent') return translate('errors.agent_away')
  if (error === 'lost') return translate('errors.connection_lost')
  if (error === 'expired') return translate('errors.agent_silent')
  if (error === 'too_long') return translate('errors.file_too_long')
  if (error === 'in_use') return translate('errors.server_in_use')
  if (error === 'unreadable') return translate('errors.invalid_response')
  // Some agents put a whole sentence where the code belongs.
  const code = /^[\w.-]+$/.test(error) ? `[${error}]` : error
  return [code, details === error ? '' : details].filter(Boolean).join(' ') || translate('errors.no_reason')
}
