/** Compares dotted versions part by part; a part counts by its leading digits. An unknown version is too old. */
export const isAgentVersionAtLeast = (version: unknown, minimum: string) =>
  typeof version === 'string' && difference(numbersOf(version), numbersOf(minimum)) >= 0

const numbersOf = (version: string) => version.split('.').map(part => Number.parseInt(part, 10) || 0)

/** For what concerns agents that are known to be old: a part that can't be read is below none. */
export const isVersionBelow = (version: string, reference: string) =>
  difference(partsOf(version), partsOf(reference)) < 0 // false for a part that is no number

const partsOf = (version: string) => version.replace(/^v/, '').split('.').map(Number)

/** Between the first parts that differ; a missing part counts as 0. */
function difference(parts: number[], others: number[]): number {
  for (let index = 0; index < Math.max(parts.length, others.length); index++) {
    const between = (parts[index] ?? 0) - (others[index] ?? 0)
    if (between !== 0) return between
  }
  return 0
}
