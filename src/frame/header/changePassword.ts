import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { changeAccess } from '@/core/connections/changeAccess'
import { probeAgentCredentials } from '@/core/connections/probes'
import type { AgentConnection } from '@/core/connections/registry'

/** Changes the operator's own password on an agent. Answers why it failed; the old password is in force then. */
export async function changePassword(
  connection: AgentConnection,
  password: string,
): Promise<string | undefined> {
  const { name, username, statusURL } = connection
  const reply = await askAgent(name, 'password', { target_user: username, password })
  // An agent that is slow to answer may have changed it all the same: only a sign-in tells.
  if (reply.status !== 'ok' && reply.error !== 'expired') {
    return reasonOf(reply)
  }
  const { ok } = await probeAgentCredentials(statusURL, username, password)
  if (!ok) return 'The agent does not accept the new password. The old one stays in use.'
  try {
    await changeAccess(name, { password })
  } catch {
    return 'The new password does not connect. The old one stays in use.'
  }
  return undefined
}
