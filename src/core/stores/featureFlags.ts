import { ref } from 'vue'
import { defineStore } from 'pinia'
import { isAgentVersionAtLeast } from '../access/versions'
import {
  defaultFlagValues,
  featureFlagStorage,
  findFlag,
  forcedValue,
  isFlagLocked,
} from './FeatureFlagStorage'
import {
  FEATURE_FLAGS,
  FEATURE_FLAG_TYPES,
  type FeatureFlagKey,
  type FeatureFlagValue,
} from './featureFlagTable'

export { FEATURE_FLAG_TYPES }

/** Behaviour that is still being introduced, or that only the desktop can offer. */
export const useFeatureFlagsStore = defineStore('featureFlags', () => {
  const values = ref(defaultFlagValues())
  const isLoaded = ref(false)

  /** Writes back at once what was read, so that the stored record is complete and valid. */
  function initialize() {
    try {
      values.value = featureFlagStorage.load()
      featureFlagStorage.save(values.value)
    } catch (cause) {
      console.error('[FeatureFlags] Initialize failed:', cause)
      values.value = defaultFlagValues()
    }
    isLoaded.value = true
  }

  function isLocked(key: string) {
    const definition = findFlag(key)
    return definition !== undefined && isFlagLocked(definition)
  }

  function getValue(key: string): FeatureFlagValue | undefined {
    const definition = findFlag(key)
    return definition && (forcedValue(definition) ?? values.value[key] ?? definition.defaultValue)
  }

  /** Says whether the value was taken. */
  function setValue(key: string, value: unknown) {
    const checked = featureFlagStorage.validateValue(key, value)
    if (!checked.valid) {
      console.warn(`[FeatureFlags] Rejected set for ${key}:`, checked.error)
      return false
    }
    // Another manager may have changed others meanwhile.
    values.value = { ...featureFlagStorage.load(), [key]: checked.value }
    featureFlagStorage.save(values.value)
    return true
  }

  const isEnabled = (key: FeatureFlagKey) =>
    findFlag(key)?.type === FEATURE_FLAG_TYPES.BOOLEAN && getValue(key) === true

  /** For what an agent must be new enough for; an agent of unknown version is not. */
  function isAvailable(key: FeatureFlagKey, agentVersion?: string) {
    const { minAgentVersion } = findFlag(key) ?? {}
    return (
      Boolean(getValue(key)) && (!minAgentVersion || isAgentVersionAtLeast(agentVersion, minAgentVersion))
    )
  }

  return {
    values,
    isLoaded,
    definitions: FEATURE_FLAGS,
    initialize,
    isLocked,
    getValue,
    setValue,
    isEnabled,
    isAvailable,
  }
})
