import { classifyHost, parseAgentUrl, statusUrlOf } from '@/core/connections/addresses'
import { probeAgentCredentials, probeAgentStatus } from '@/core/connections/probes'
import type { TextKey } from '@/core/texts/keys'

/** What the operator says about reaching an agent and signing in to it. */
export interface AgentAccess {
  host: string
  port: number | ''
  username: string
  password: string
}

export type AccessFault = 'connection' | 'authentication'

type AccessTest = { url: string } | { fault: AccessFault; text: TextKey }

const unreachable: AccessTest = { fault: 'connection', text: 'agents.setup.errors.agent_unreachable' }

/** Finds the agent and asks it for the credentials, so that only what works is saved. */
export async function testAccess(access: AgentAccess): Promise<AccessTest> {
  const found = await findAgent(access)
  if (!found) return unreachable

  const { ok, reason } = await probeAgentCredentials(found.statusURL, access.username, access.password)
  if (ok) return { url: found.url }
  if (reason === 'temporarily_blocked')
    return { fault: 'authentication', text: 'agents.setup.errors.temporarily_blocked' }
  if (reason === 'session_rejected')
    return { fault: 'authentication', text: 'agents.setup.errors.credentials_rejected' }
  return unreachable
}

/** The host of what was typed, which may be a whole address. */
export const hostIn = (text: string) =>
  text
    .trim()
    .replace(/^\w+:\/\/([^/?#]+).*$/, '$1')
    .replace(/^([^:]+|\[.*\]):\d+$/, '$1')

/** Agents answer plainly or with TLS; nobody has to know which. */
async function findAgent({ host, port }: AgentAccess) {
  const name = hostIn(host)
  const authority = `${classifyHost(name) === 'ipv6' && !name.startsWith('[') ? `[${name}]` : name}:${port}`
  for (const scheme of ['ws', 'wss']) {
    const url = `${scheme}://${authority}/ws`
    const address = parseAgentUrl(url)
    if (!address.valid) return undefined
    const statusURL = statusUrlOf(address)
    if ((await probeAgentStatus(statusURL)).ok) return { url, statusURL }
  }
  return undefined
}
