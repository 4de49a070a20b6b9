import type { ServerModEntry, ServerRecord } from '@/core/protocol/servers'

/** What an agent tells of the plug-in framework on a server. */
export interface OxideStatus {
  isInstalled: boolean
  version?: string
  isUpdatedByItself: boolean
  installedAt?: Date
}

/** Nothing when the record doesn't say; what was known before then stands. */
export function readOxide(record: ServerRecord): OxideStatus | undefined {
  if (!record.game || !('plugin_manager' in record.game)) return undefined
  const oxide = (record.game.plugin_manager?.oxide ?? {}) as Record<string, unknown>
  const seconds = Number(oxide.installed_at)
  return {
    isInstalled: isOn(oxide.installed),
    version: oxide.version ? String(oxide.version) : undefined,
    isUpdatedByItself: isOn(oxide.automatic_updates),
    installedAt: seconds > 0 ? new Date(seconds * 1_000) : undefined,
  }
}

/** Some agents write 1 or "1". */
const isOn = (value: unknown) => value === true || value === 1 || value === '1'

/** Plug-ins among a server's mods; Harmony mods only where the game has them. */
export const pluginsOf = (mods: readonly ServerModEntry[], hasHarmony: boolean) =>
  mods.filter(({ universe }) => !universe || universe === 'umod' || (universe === 'harmony' && hasHarmony))
