import type { AgentConnection } from './registry'

/** Resolves the agent's host name, which only the desktop can. What was known stays when it fails. */
export async function lookUpAddress(record: AgentConnection): Promise<void> {
  const { hostname } = record
  if (!hostname || !globalThis.desktopAPI) return
  try {
    const { address } = await globalThis.desktopAPI.dnsLookup(hostname)
    if (record.hostname === hostname) record.ip_addr = address
  } catch (cause) {
    console.warn(`[${record.name}] DNS lookup failed:`, cause)
  }
}

/** Asks where the agent's address is and whose it is. What was known stays when it fails. */
export async function lookUpIpData(record: AgentConnection): Promise<void> {
  if (!record.ip_addr) return
  try {
    record.ip_data = await exfunctions.ipdata(record.ip_addr)
  } catch (cause) {
    console.warn(`[${record.name}] IP geolocation failed:`, cause)
  }
}
