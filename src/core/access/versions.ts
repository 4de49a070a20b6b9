/** Compares dotted versions part by part; a part counts by its leading digits. An unknown version is too old. */
export function isAgentVersionAtLeast(version: unknown, minimum: string) {
  if (typeof version !== 'string') return false
  const parts = numbersOf(version)
  const least = numbersOf(minimum)
  for (let index = 0; index < Math.max(parts.length, least.length); index++) {
    const difference = (parts[index] ?? 0) - (least[index] ?? 0)
    if (difference !== 0) return difference > 0
  }
  return true
}

const numbersOf = (version: string) => version.split('.').map(part => Number.parseInt(part, 10) || 0)

/** For what concerns agents that are known to be old: a part that can't be read is below none. */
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
