import type { TitleFeatures } from '@/core/protocol/titles'
import { hasFeature } from '@/core/titles/titles'

/**
 * Whether the agent can do something for a game, by the name of a switch or of an optional feature. Everything counts
 * as available when the agent didn't say.
 */
export function isFeatureAvailable(features: TitleFeatures | false | null | undefined, name: string) {
  if (!features) return true
  return features[name as keyof TitleFeatures] === true || features.optional_features?.includes(name) === true
}

export type OptionalFeature = 'queue_grace_dz' | 'storage_wipe' | 'projectZomboidModReconcile'

/** Where the agent lists none of the game's optional features, the title's own entry decides. */
export function isOptionalFeatureAvailable(
  { title, features }: { title?: string; features: TitleFeatures | false },
  feature: OptionalFeature,
) {
  const listed = features !== false ? features.optional_features : undefined
  return Array.isArray(listed) ? listed.includes(feature) : isUsual(title, feature)
}

export const isUsual = (title: string | undefined, feature: OptionalFeature) =>
  (feature === 'queue_grace_dz' && hasFeature(title, 'queueGrace')) ||
  (feature === 'storage_wipe' && hasFeature(title, 'storageWipe') === true)
