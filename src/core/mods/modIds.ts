import type { ModId } from '../protocol/mods'

/** Workshop ids are numbers; agents and catalogues write some of them as text. */
export function isWorkshopId(id: ModId | null | undefined): id is ModId {
  return id !== undefined && id !== null && String(id).trim() !== '' && Number.isFinite(Number(id))
}

/** One mod, whether its id is a number or a text. */
export const isSameMod = (one: ModId, other: ModId) => String(one) === String(other)

/** Whether two versions are known and not the same. "TBD" stands for a version that isn't known yet. */
export function versionsDiffer(installed: unknown, available: unknown): boolean {
  const [one, other] = [installed, available].map(version => String(version ?? '').trim())
  const isKnown = (version?: string) => !!version && version.toLowerCase() !== 'tbd'
  return isKnown(one) && isKnown(other) && one !== other
}
