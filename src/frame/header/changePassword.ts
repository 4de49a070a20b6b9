import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { adoptPassword } from '@/core/connections/newPassword'
import { probeAgentCredentials } from '@/core/connections/probes'
import type { AgentConnection } from '@/core/connections/registry'
import { translate } from '@/core/texts/texts'

/** Changes the operator's own password on an agent. Answers why it failed; the old password is in force then. */
export async function changePassword(
  connection: AgentConnection,
  password: string,
): Promise<string | undefined> {
  const { name, username, statusURL } = connection
  const reply = await askAgent(name, 'password', { target_user: username, password })
  if (reply.status !== 'ok' && reply.error !== 'expired') return reasonOf(reply)

  // An agent that is slow to answer may have changed it all the same: only a sign-in tells.
  const { ok, reason } = await probeAgentCredentials(statusURL, username, password)
  if (reason === 'session_rejected') return translate('header.password_refused')
  if (!ok && reply.status !== 'ok') return translate('header.password_unanswered')
  try {
    if (!(await adoptPassword(connection, password))) return translate('header.password_refused')
  } catch {
    return translate('header.password_not_saved')
  }
  return undefined
}
