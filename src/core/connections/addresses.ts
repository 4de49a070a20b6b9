import { isBrowserMode } from '@/bridge/browserMode'
import { gatewayUrl, portOf } from '@/bridge/gatewayUrl'
import type { AgentConnection } from './registry'

type HostKind = 'ipv4' | 'ipv6' | 'hostname' | 'unknown'

interface AgentAddress {
  valid: true
  scheme: 'ws' | 'wss'
  host: string
  port: number
  type: HostKind
}

type ParsedAgentUrl = AgentAddress | { valid: false; error: string }

/** Takes an agent's saved address apart: "ws:" or "wss:", host, port, and always the path "/ws". */
export function parseAgentUrl(url: string): ParsedAgentUrl {
  let parsed: URL
  try {
    parsed = new URL(url)
  } catch (cause) {
    return { valid: false, error: (cause as Error).message }
  }
  const { protocol, pathname, hostname } = parsed
  if (protocol !== 'ws:' && protocol !== 'wss:') {
    return { valid: false, error: `Invalid protocol: ${protocol}. Must be "ws" or "wss".` }
  }
  if (pathname !== '/ws') {
    return { valid: false, error: `Path must be "/ws". Got "${pathname}" instead.` }
  }
  return {
    valid: true,
    scheme: protocol === 'wss:' ? 'wss' : 'ws',
    host: hostname,
    port: portOf(parsed),
    type: classifyHost(hostname),
  }
}

export function classifyHost(host: string): HostKind {
  const bare = withoutBrackets(host)
  const parts = bare.split('.')
  if (parts.length === 4 && parts.every(part => /^\d{1,3}$/.test(part) && Number(part) <= 255)) return 'ipv4'
  if (bare.includes(':') && /^[\da-f:]+$/i.test(bare)) return 'ipv6'
  return /^[a-z\d.-]+$/i.test(bare) ? 'hostname' : 'unknown'
}

/** Addresses write an IPv6 host in square brackets; by itself it has none. */
export const withoutBrackets = (host: string) => host.replace(/^\[/, '').replace(/\]$/, '')

/** Where an agent is, as operators read it: host and port, else the saved address. */
export function shownAddress({ hostname, ip_addr, port, connectionString }: AgentConnection) {
  const host = hostname || (ip_addr?.includes(':') ? `[${ip_addr}]` : ip_addr)
  return host && port ? `${host}:${port}` : connectionString
}

/** The root of an agent's HTTP side, which shares the port of its socket. */
export const statusUrlOf = ({ scheme, host, port }: AgentAddress) =>
  `${scheme === 'wss' ? 'https' : 'http'}://${host}:${port}`

/** What an address tells a connection. The IP address behind a host name has to be looked up. */
export function placeOf(address: AgentAddress) {
  const isName = address.type === 'hostname'
  return {
    hostname: isName ? address.host : undefined,
    ip_addr: isName ? undefined : withoutBrackets(address.host),
    port: address.port,
    statusURL: statusUrlOf(address),
  }
}

/** Where to ask for `path` of an agent's HTTP side. In browser mode the gateway passes the question on. */
export function buildAgentHttpUrl(statusURL: string, path = '/'): string {
  if (!statusURL) return statusURL
  const bare = `/${path.replace(/^\//, '').split('?', 1)[0]}`
  if (!isBrowserMode()) return statusURL.replace(/\/$/, '') + (bare === '/' ? '' : bare)

  return gatewayUrl('/http', statusURL, { path: bare })
}

/** Where to open an agent's socket. */
export function buildAgentSocketUrl(url: string): string {
  return isBrowserMode() && url ? gatewayUrl('/ws', url) : url
}

/**
 * Where a socket to this address really has to be opened: the host carries what goes to agents whose certificates the
 * browser doesn't trust.
 */
export async function findSocketAddress(url: string): Promise<string> {
  return (url.startsWith('wss:') && (await globalThis.hostIpc?.findSocket(url))) || url
}
