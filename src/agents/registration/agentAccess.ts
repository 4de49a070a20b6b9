import { classifyHost, parseAgentUrl, statusUrlOf, withoutBrackets } from '@/core/connections/addresses'
import { probeAgentCredentials, probeAgentStatus } from '@/core/connections/probes'
import { websocketStore } from '@/core/connections/registry'
import type { TextKey } from '@/core/texts/keys'

/** What the operator says about reaching an agent and signing in to it. */
export interface AgentAccess {
  host: string
  port: number | ''
  username: string
  password: string
}

/** What the form of an agent holds, beside its name. */
export interface AgentFields extends AgentAccess {
  autoConnect: boolean
}

export const noFields: AgentFields = { host: '', port: '', username: '', password: '', autoConnect: true }

export interface FailedTest {
  /** None where the advice on either would mislead. */
  fault?: 'connection' | 'authentication'
  text: TextKey
  /** The root of the agent's HTTP side, when it shows another key than before. */
  renewedKeyUrl?: string
}

type AccessTest = { url: string } | FailedTest

const unreachable: FailedTest = { fault: 'connection', text: 'agents.setup.errors.agent_unreachable' }

/**
 * Finds the agent and asks it for the credentials, so that only what works is saved. An agent that is known to encrypt
 * is never asked in the clear.
 */
export async function testAccess(access: AgentAccess, isKnownToEncrypt: boolean): Promise<AccessTest> {
  const found = await findAgent(access, isKnownToEncrypt ? ['wss'] : ['wss', 'ws'])
  if ('text' in found) return found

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
    .replace(/^(?:\w+:\/\/)?([^/?#]+).*$/, '$1')
    .replace(/^([^:]+|\[.*\]):\d+$/, '$1')

/** Agents answer with TLS or plainly; nobody has to know which. Whoever could fake a plain answer mustn't come first. */
async function findAgent(
  { host, port }: AgentAccess,
  schemes: string[],
): Promise<{ url: string; statusURL: string } | FailedTest> {
  const name = hostIn(host)
  const authority = `${classifyHost(name) === 'ipv6' && !name.startsWith('[') ? `[${name}]` : name}:${port}`
  let failure = unreachable
  for (const scheme of schemes) {
    const url = `${scheme}://${authority}/ws`
    const address = parseAgentUrl(url)
    if (!address.valid) return unreachable
    const statusURL = statusUrlOf(address)
    const { ok, reason } = await probeAgentStatus(statusURL)
    if (ok) return { url, statusURL }
    if (reason === 'key_changed') return { text: 'agents.reachability.key_changed', renewedKeyUrl: statusURL }
    if (reason === 'tls') failure = { text: 'agents.reachability.tls' }
  }
  return failure
}

/** True when any saved agent at this address, or the one that is being changed, is reached with TLS. */
export function isKnownToEncrypt({ host, port }: AgentAccess, label?: string): boolean {
  return [...websocketStore.connections.values()].some(({ name, connectionString }) => {
    const address = parseAgentUrl(connectionString)
    if (!address.valid || address.scheme !== 'wss') return false
    const isSamePlace = withoutBrackets(address.host) === withoutBrackets(hostIn(host).toLowerCase())
    return name === label || (isSamePlace && address.port === Number(port))
  })
}
