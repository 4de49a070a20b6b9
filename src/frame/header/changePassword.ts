import { askAgent } from '@/core/asking/askAgent'
import { unanswered } from '@/core/asking/noAnswer'
import { adoptPassword } from '@/core/connections/newPassword'
import { probeAgentCredentials } from '@/core/connections/probes'
import type { AgentConnection } from '@/core/connections/registry'
import type { Failure } from '@/core/protocol/envelope'
import { translate } from '@/core/texts/texts'

/** Changes the operator's own password on an agent. Answers why it failed, or why nobody knows which one is in force. */
export async function changePassword(
  connection: AgentConnection,
  password: string,
): Promise<Failure | undefined> {
  const { name, username, statusURL } = connection
  const reply = await askAgent(name, 'password', { target_user: username, password })
  if (reply.status !== 'ok' && !reply.mayBeDone) return reply

  // An agent that is slow to answer may have changed it all the same: only a sign-in tells.
  const { ok, reason } = await probeAgentCredentials(statusURL, username, password)
  if (reason === 'session_rejected') return refused()
  if (!ok && reply.status !== 'ok') return { ...unanswered, details: translate('header.password_unanswered') }
  try {
    if (!(await adoptPassword(connection, password))) return refused()
  } catch {
    return { ...unanswered, details: translate('header.password_not_saved') }
  }
  return undefined
}

const refused = (): Failure => ({ status: 'error', error: translate('header.password_refused'), details: '' })
