import type { ServerModEntry } from '@/core/protocol/servers'
import type { ListedEntry } from '@/core/servers/serverFiles'

export interface A2sAdvisory {
  /** What the server's list of mods takes in its rules reply, in bytes; estimated. */
  calculated: number
  /** What its configuration allows; none when it doesn't say. */
  configured: number | undefined
  recommended: number
}

const FIXED_BYTES = 200
/** Names are escaped on their way. */
const GROWTH = 1.3
/** What every server may send without being configured. */
export const USUAL_BYTES = 1024

export function estimateRules(
  mods: readonly ServerModEntry[],
  nameOf: (mod: ServerModEntry) => string,
  keys: readonly ListedEntry[],
) {
  const modSigns = mods
    .filter(mod => !mod.server_mod)
    .map(mod => String(mod.mod_id ?? '').length + nameOf(mod).length)
  const keySigns = filesOf(keys).map(path => path.replace('.bisign', '').length)
  return Math.ceil([...modSigns, ...keySigns].reduce((sum, signs) => sum + signs * GROWTH, FIXED_BYTES))
}

const filesOf = (entries: readonly ListedEntry[], folder = ''): string[] =>
  entries.flatMap(({ name, isFolder, entries }) =>
    isFolder ? filesOf(entries, `${folder}${name}/`) : [`${folder}${name}`],
  )

/** Advice only where the configured size is missing or too small. */
export function adviseOnRules(calculated: number, setting: unknown): A2sAdvisory | undefined {
  const size = String(setting ?? '').trim() ? Number(setting) : NaN
  const configured = Number.isNaN(size) ? undefined : size
  if (calculated < USUAL_BYTES || (configured !== undefined && configured >= calculated)) return undefined
  return { calculated, configured, recommended: Math.ceil(calculated / 1024) * 1024 }
}
