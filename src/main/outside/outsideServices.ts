import { outsideAddresses } from '@/bridge/outsideAddresses'
import { ALLOWED_CONTENT_SOURCES, OPERATING_REGIONS } from '@/bridge/regions'
import type { Addresses } from './addresses'
import { toAddress } from '../agents/agentCertificates'

/** Tells whether a service that host or page contacts lies at this address, rather than an agent. */
export function recogniseOutsideServices(addresses: Addresses) {
  const hostNames = [...ALLOWED_CONTENT_SOURCES, ...OPERATING_REGIONS.map(region => region.updateHost)]
  const services = [
    ...hostNames.map(addresses.originOf),
    addresses.countryEcho,
    addresses.ipData,
    addresses.account.authorizeBase,
    addresses.account.apiBase,
    ...Object.values(outsideAddresses),
  ]
  const known = new Set(services.filter(url => URL.canParse(url)).map(toAddress))
  return (address: string) => known.has(address)
}
