import { toBase64 } from '@/core/values/base64'
import type { ServerModEntry } from '@/core/protocol/servers'

/** A mod that a template brings. */
export interface TemplateMod {
  id: string | number | undefined
  title: string
  folder?: string
  isServerMod: boolean
  /** Its place in the template, from 0. */
  order: number
  /** Why it can't be installed at all. */
  obstacle?: 'localMod' | 'plugIn' | 'otherPlatform' | 'invalidId' | 'notInCatalogue'
}

interface FailedMod extends TemplateMod {
  reason: string
}

export interface ModResults {
  succeeded: TemplateMod[]
  failed: FailedMod[]
  /** Installs what failed from the new server's mod manager. */
  recoveryCode?: string
}

/** The numeric id that the workshop knows a mod by; some agents write it as text. */
export function workshopId(id: unknown): number | undefined {
  const number = typeof id === 'number' ? id : /^\d+$/.test(String(id ?? '').trim()) ? Number(id) : NaN
  return Number.isSafeInteger(number) && number > 0 ? number : undefined
}

/** The mods of a server in their load order. Only those of the workshop can be installed on another one. */
export function modsOfServer(mods: readonly ServerModEntry[], ecosystem: string): TemplateMod[] {
  const obstacleOf = ({ mod_id: id, universe = '' }: ServerModEntry) => {
    if (ecosystem === 'umod' || ['umod', 'harmony'].includes(universe)) return 'plugIn'
    // Its ids can look like those of the workshop.
    if ([ecosystem, universe].includes('arma_platform')) return 'otherPlatform'
    return workshopId(id) ? undefined : 'localMod'
  }
  return [...mods]
    .sort((one, other) => (one.level ?? 0) - (other.level ?? 0))
    .map((mod, order) => ({
      id: mod.mod_id,
      title: mod.folder ?? String(mod.mod_id),
      folder: mod.folder,
      isServerMod: !!mod.server_mod,
      order,
      obstacle: obstacleOf(mod),
    }))
}

/** The share code of the DayZ mod manager; nothing when it could install none of the mods. */
export function recoveryCodeFor(server: string, failed: readonly FailedMod[]): string | undefined {
  const mods = failed
    .filter(({ id }) => workshopId(id))
    .map(({ id, title, folder, order, isServerMod }) => ({
      mod_id: id,
      title,
      folder: folder ?? 'unknown',
      level: order,
      server_mod: isServerMod,
    }))
  const code = { version: 1, title: `Recovery: ${server}`, ecosystem: 'steam', mods }
  return mods.length ? toBase64(new TextEncoder().encode(JSON.stringify(code, null, 2))) : undefined
}
