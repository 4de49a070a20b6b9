import { isPlainObject } from '@/core/values/isPlainObject'

/** A mod as the server's game configuration names it. */
export interface ArmaModEntry {
  id: string
  name: string
  required?: boolean
  version?: string
}

/** The mods in a game configuration, in its order. */
export function readArmaMods(content: unknown): ArmaModEntry[] {
  const { game } = content as { game?: { mods?: unknown } | null }
  const mods = game?.mods
  return (Array.isArray(mods) ? mods : []).filter(isPlainObject).map(mod => {
    const { modId, name, required, version } = mod as Record<string, never>
    return { id: String(modId ?? ''), name: String(name ?? modId ?? ''), required, version }
  })
}
