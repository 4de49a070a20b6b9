/*
 * Keeps the feature flags as one JSON record in local storage and turns whatever is found there
 * into a full set of typed values. Loading and saving both go through `complete`, which walks the
 * flag table and not the record, so unknown keys drop out and absent ones get their default.
 * `validateValue` judges a single change and stores nothing; its caller has to put the value into
 * a set and `save` that.
 */
import { isBrowserMode } from '@/bridge/browserMode'
import { isPlainObject } from '../values/isPlainObject'
import {
  FEATURE_FLAGS,
  FEATURE_FLAG_TYPES,
  type FeatureFlagDefinition,
  type FeatureFlagValue,
} from './featureFlagTable'

const STORAGE_KEY = 'velmora_manager_feature_flags'

type FeatureFlagValues = Record<string, FeatureFlagValue>
type Validation =
  { valid: true; value: FeatureFlagValue } | { valid: false; value?: FeatureFlagValue; error: string }

export const findFlag = (key: string) => FEATURE_FLAGS.find(definition => definition.key === key)

/**
 * The table's defaults as they stand, without forced values: a boolean flag that is disabled on
 * the web can be true here and false after `load` in a browser.
 */
export const defaultFlagValues = (): FeatureFlagValues =>
  Object.fromEntries(FEATURE_FLAGS.map(({ key, defaultValue }) => [key, defaultValue]))

/** The value that a flag has whatever is stored; undefined when the operator may choose. */
export function forcedValue({ type, defaultValue, forced, disabledOnWeb }: FeatureFlagDefinition) {
  // Comes before `forced`, so in a browser even a flag forced to true is false when it is disabled
  // there.
  if (disabledOnWeb && isBrowserMode()) return type === FEATURE_FLAG_TYPES.BOOLEAN ? false : defaultValue
  return forced ? defaultValue : undefined
}

/**
 * Compared with undefined because false is a forced value too.
 */
export const isFlagLocked = (definition: FeatureFlagDefinition) => forcedValue(definition) !== undefined

/** A value that can't be read as the flag's type gives its default. */
function coerce({ type, defaultValue }: FeatureFlagDefinition, raw: unknown): FeatureFlagValue {
  if (raw === undefined || raw === null) return defaultValue
  if (type === FEATURE_FLAG_TYPES.STRING) return String(raw)
  // "12" gives 12, while "abc" gives the default.
  if (type === FEATURE_FLAG_TYPES.NUMBER) return Number.isNaN(Number(raw)) ? defaultValue : Number(raw)
  if (raw === 'true') return true
  if (raw === 'false') return false
  return typeof raw === 'boolean' ? raw : defaultValue
}

/** The flags in the page's local storage: always all of them, each with a value of its type. */
class FeatureFlagStorage {
  load(): FeatureFlagValues {
    let stored: unknown
    try {
      stored = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null')
    } catch (cause) {
      // `stored` stays undefined, from which `complete` makes a set of defaults and forced values.
      console.error('[FeatureFlags] Failed to load flags, using defaults:', cause)
    }
    return complete(stored)
  }

  save(values: FeatureFlagValues): FeatureFlagValues {
    const record = complete(values)
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify(record))
    } catch (cause) {
      console.error('[FeatureFlags] Failed to save flags:', cause)
      // Passed on, unlike a failure to load, so that the caller learns that nothing was kept.
      throw cause
    }
    return record
  }

  validateValue(key: string, value: unknown): Validation {
    const definition = findFlag(key)
    if (!definition) return { valid: false, error: 'Unknown feature flag' }
    const forced = forcedValue(definition)
    if (forced !== undefined)
      return { valid: false, value: forced, error: 'Feature flag is locked and cannot be changed' }
    // A value of the wrong type isn't refused: "abc" for a number flag is valid and yields the
    // default, so callers must go on with the returned value.
    return { valid: true, value: coerce(definition, value) }
  }
}

/** Keeps what is known and fits; anything that is no object holds nothing. */
function complete(values: unknown): FeatureFlagValues {
  const known = isPlainObject(values) ? values : {}
  return Object.fromEntries(
    FEATURE_FLAGS.map(definition => {
      // Inherited members such as `constructor` must not pass for stored values.
      const raw = Object.hasOwn(known, definition.key) ? known[definition.key] : undefined
      return [definition.key, forcedValue(definition) ?? coerce(definition, raw)]
    }),
  )
}

export const featureFlagStorage = new FeatureFlagStorage()
