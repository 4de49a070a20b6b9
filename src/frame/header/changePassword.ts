import { askAgent } from '@/core/asking/askAgent'
import { adoptPassword } from '@/core/connections/newPassword'
import { probeAgentCredentials } from '@/core/connections/probes'
import type { AgentConnection } from '@/core/connections/registry'

/** Changes the operator's own password on an agent. Answers why it failed; the old password is in force then. */
export async function changePassword(
  connection: AgentConnection,
  password: string,
): Promise<string | undefined> {
  const { name, username, statusURL } = connection
  const reply = await askAgent(name, 'password', { target_user: username, password })
  if (reply.status !== 'ok') {
    if (reply.error === 'unsent') return reply.details
    if (reply.error !== 'expired') return `[${reply.error}] ${reply.details}`
    // An agent that is slow to answer may have changed it all the same: only a sign-in tells.
    const { ok, reason } = await probeAgentCredentials(statusURL, username, password)
    if (!ok)
      return reason === 'session_rejected'
        ? 'The agent does not accept the new password. The old one stays in use.'
        : 'The agent did not say whether it took the new password. The old one stays saved.'
  }
  try {
    if (!(await adoptPassword(connection, password)))
      return 'The agent refuses the new password. The old one stays in use.'
  } catch {
    return 'The agent has changed it, but it could not be saved here. Enter it again in the settings of the agent.'
  }
  return undefined
}
