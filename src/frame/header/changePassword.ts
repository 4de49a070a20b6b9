import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { adoptPassword } from '@/core/connections/newPassword'
import { probeAgentCredentials } from '@/core/connections/probes'
import type { AgentConnection } from '@/core/connections/registry'

const REFUSED = 'The agent does not accept the new password. The old one stays in use.'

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
  if (reason === 'session_rejected') return REFUSED
  if (!ok && reply.status !== 'ok')
    return 'The agent did not say whether it took the new password. The old one stays saved.'
  try {
    if (!(await adoptPassword(connection, password))) return REFUSED
  } catch {
    return 'The agent has changed it, but it could not be saved here. Enter it again in the settings of the agent.'
  }
  return undefined
}
