import type { Losses } from '@/bridge/channels'
import type { ShellWindow } from '../shell/shell'

/** A window that closes or loads anew while it is asked has nothing left to lose. */
export async function findLosses(windows: ShellWindow[]): Promise<Losses> {
  const answers = await Promise.all(
    windows.map(window => window.evaluate('return globalThis.lossesOfWindow?.()').catch(() => undefined)),
  )
  const found = answers as (Losses | undefined)[]
  return { edits: found.some(losses => losses?.edits), work: found.some(losses => losses?.work) }
}
