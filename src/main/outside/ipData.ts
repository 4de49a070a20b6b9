import { isIP } from 'node:net'
import type { IpData } from '@/bridge/channels'
import type { Addresses } from './addresses'
import { fetchJson } from './fetchJson'
import { SECOND } from '../time'

interface ServiceReply {
  as?: string
  org?: string
  isp?: string
  countryCode?: string
}

/** Tells whose network an address belongs to. Answers stay valid for the whole run. */
export function createIpData(addresses: Addresses) {
  const known = new Map<string, IpData>()

  return async function findIpData(ip: string): Promise<IpData | false> {
    if (!isIP(ip)) return false
    const cached = known.get(ip)
    if (cached) return cached
    try {
      const reply = (await fetchJson(`${addresses.ipData}/json/${ip}`, 10 * SECOND)) as ServiceReply
      const data = {
        as: { string: reply.as, org: reply.org, isp: reply.isp },
        country_code: reply.countryCode,
      }
      known.set(ip, data)
      return data
    } catch {
      return false
    }
  }
}
