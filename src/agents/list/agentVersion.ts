const CRITICAL_BELOW = '1.1.27'
const RECOMMENDED = '1.1.31'
const STATISTICS_SINCE = '1.1.24'

/** A version that can't be read is below none. */
export function isVersionBelow(version: string, reference: string): boolean {
  const parts = partsOf(version)
  const least = partsOf(reference)
  for (let index = 0; index < Math.max(parts.length, least.length); index++) {
    const difference = (parts[index] ?? 0) - (least[index] ?? 0)
    if (difference !== 0) return difference < 0 // false for a part that is no number
  }
  return false
}

const partsOf = (version: string) => version.replace(/^v/, '').split('.').map(Number)

/** How urgently an agent wants to be updated. */
export function updateNotice(version: string | undefined): 'critical' | 'recommended' | undefined {
  if (!version) return undefined
  if (isVersionBelow(version, CRITICAL_BELOW)) return 'critical'
  return isVersionBelow(version, RECOMMENDED) ? 'recommended' : undefined
}

export const supportsStatistics = (version: string | undefined) =>
  !!version && !isVersionBelow(version, STATISTICS_SINCE)
