import { findAcceptedKey } from './acceptedKeys'
import { outsideAddresses } from './outsideAddresses'

const isSecure = (url: URL) => url.protocol === 'wss:' || url.protocol === 'https:'

/** `URL` leaves a port out when it is the scheme's own. */
export const portOf = (url: URL) => Number(url.port) || (isSecure(url) ? 443 : 80)

/** Where the gateway of browser mode is asked for what concerns the agent at this address. */
export function gatewayUrl(
  endpoint: '/http' | '/ws' | '/certificate',
  agentUrl: string,
  more: Record<string, string> = {},
): string {
  const agent = new URL(agentUrl)
  const key = findAcceptedKey(agentUrl)
  const url = new URL(endpoint, endpoint === '/ws' ? gatewaySocketBase() : gatewayHttpBase())
  url.search = new URLSearchParams({
    host: agent.hostname,
    port: String(portOf(agent)),
    tls: isSecure(agent) ? '1' : '0',
    ...more,
    ...(key && { key }),
  }).toString()
  return url.href
}

const gateway = () => outsideAddresses.gateway.replace(/\/$/, '')

export const gatewayHttpBase = () => gateway().replace(/^ws(s?):\/\//, 'http$1://')

export function gatewaySocketBase(): string {
  const base = gateway()
  if (/^wss?:\/\//.test(base)) return base
  return /^https?:\/\//.test(base) ? base.replace(/^http/, 'ws') : `wss://${base}`
}
