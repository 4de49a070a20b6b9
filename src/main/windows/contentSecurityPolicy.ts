import { OPERATING_REGIONS } from '@/bridge/regions'
import type { Addresses } from '../outside/addresses'

/** The wildcards admit every host already; the maker's own are named for whoever narrows the policy. */
export function buildContentSecurityPolicy({ account }: Addresses): string {
  const contentHosts = [...new Set(OPERATING_REGIONS.map(region => region.contentSource))].join(' ')
  const directives = [
    `default-src * 'self' data: 'unsafe-inline' 'unsafe-hashes' 'unsafe-eval' ${contentHosts}`,
    "img-src * 'self' data: blob:",
    `connect-src * ${account.authorizeBase} ${account.apiBase}`,
    "worker-src 'self' blob:",
  ]
  return `${directives.join('; ')};`
}
