import type { TitleFeatures } from '@/core/protocol/titles'

/**
 * Whether the agent can do something for a game, by the name of a switch or of an optional feature. Everything counts
 * as available when the agent didn't say.
 */
export function isFeatureAvailable(features: TitleFeatures | false | null | undefined, name: string) {
  if (!features) return true
  return features[name as keyof TitleFeatures] === true || features.optional_features?.includes(name) === true
}
