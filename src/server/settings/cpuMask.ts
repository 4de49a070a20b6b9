import type { WholeNumber } from '@/core/protocol/envelope'

/** One bit for each processor core, exact up to core 63. */
type CpuMask = WholeNumber | string

export function parseAffinityMask(mask: CpuMask | null | undefined): number[] {
  const bits = readMask(mask)
  if (bits <= 0n) return [] // agents send -1 for a server that was never changed
  return Array.from({ length: 64 }, (_, core) => core).filter(core => (bits >> BigInt(core)) & 1n)
}

/** A text where a number would round it. */
export function calculateAffinityMask(cores: readonly number[]): number | string {
  const bits = cores.reduce((mask, core) => mask | (1n << BigInt(core)), 0n)
  return bits <= Number.MAX_SAFE_INTEGER ? Number(bits) : String(bits)
}

function readMask(mask: CpuMask | null | undefined) {
  try {
    return BigInt(mask ?? 0)
  } catch {
    return 0n
  }
}
