import { classifyHost } from '@/core/connections/addresses'
import { isLocalOrPrivateHost } from '@/core/connections/localHosts'

interface NamedAgent {
  name: string
  displayName?: string
  /** The address that the manager connects to. */
  hostname?: string
  ip_addr?: string
  systemInfo?: { system?: { hostname?: string } }
  systemHealth?: { system?: { hostname?: string } }
}

/** What its host calls itself. */
export const hostNameOf = ({ systemInfo, systemHealth }: NamedAgent) =>
  String(systemInfo?.system?.hostname || systemHealth?.system?.hostname || '').trim()

const isAddress = (text: string) => isLocalOrPrivateHost(text) || classifyHost(text).startsWith('ip')

/** How a card names its agent: an address says less than the host's own name. Both are a matter of privacy. */
export function agentTitle(agent: NamedAgent): { title: string; isPrivate: boolean } {
  const given = agent.displayName?.trim() ?? ''
  if (given && !isLocalOrPrivateHost(given)) return { title: given, isPrivate: isAddress(given) }

  const title = (given || agent.name).trim()
  const address = (agent.hostname || agent.ip_addr || '').trim()
  const saysLittle = isLocalOrPrivateHost(title) || title.toLowerCase() === address.toLowerCase()
  const host = hostNameOf(agent)
  if (saysLittle && host && host.toLowerCase() !== 'localhost') return { title: host, isPrivate: true }
  return { title, isPrivate: saysLittle || isAddress(title) }
}
