import { isVersionBelow } from '@/core/access/versions'

const CRITICAL_BELOW = '1.1.27'
const RECOMMENDED = '1.1.31'

/** How urgently an agent wants to be updated. */
export function updateNotice(version: string | undefined): 'critical' | 'recommended' | undefined {
  if (!version) return undefined
  if (isVersionBelow(version, CRITICAL_BELOW)) return 'critical'
  return isVersionBelow(version, RECOMMENDED) ? 'recommended' : undefined
}
