import type { IpData } from '@/bridge/channels'

/** Providers whose name servers often fail to find Steam. */
const PROVIDERS = /ovh/i

/** The network that a host is in, by its full name, if it belongs to one of these providers. */
export function troubledProvider(ipData: IpData | false | null | undefined): string | undefined {
  const { string: network, org, isp } = (ipData || undefined)?.as ?? {}
  return network && [network, org, isp].some(name => PROVIDERS.test(name ?? '')) ? network : undefined
}
