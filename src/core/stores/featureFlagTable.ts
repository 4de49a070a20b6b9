/*
 * Lists the feature flags as data and derives the type of their keys from that list, so a flag is
 * declared in one place. Each entry is built by a helper that fills in the boolean type and the
 * text key, and the finished list is exported under the wider definition type for code that
 * handles flags generically.
 */
import type { TextKey } from '../texts/keys'

export const FEATURE_FLAG_TYPES = { BOOLEAN: 'boolean', NUMBER: 'number', STRING: 'string' } as const
type FeatureFlagType = (typeof FEATURE_FLAG_TYPES)[keyof typeof FEATURE_FLAG_TYPES]
export type FeatureFlagValue = boolean | number | string

export interface FeatureFlagDefinition {
  key: string
  type: FeatureFlagType
  defaultValue: FeatureFlagValue
  /** Always has its default and can't be changed. */
  forced?: boolean
  /** Needs the desktop: off and locked in browser mode. */
  disabledOnWeb?: boolean
  descriptionKey: TextKey
  minAgentVersion?: string
}

type Options = Pick<FeatureFlagDefinition, 'forced' | 'disabledOnWeb' | 'minAgentVersion'>

/**
 * Key is generic so that the literal name survives in the result; with a plain string,
 * FeatureFlagKey would widen to string and misspelt keys would compile.
 */
const flag = <Key extends string>(key: Key, defaultValue: boolean, options: Options = {}) => ({
  key,
  type: FEATURE_FLAG_TYPES.BOOLEAN,
  defaultValue,
  ...options,
  descriptionKey: `settings.feature_flags.flags.${key}.description` as const,
})

/**
 * Left without a type annotation, since one would erase the literal keys read below. Assigning the
 * list to FEATURE_FLAGS still checks each entry, its descriptionKey against TextKey included.
 */
const definitions = [
  flag('application_startup_debug_mode', false),
  flag('preview_1_1_40_oxide_harmony_mod_management', true, { forced: true, minAgentVersion: '1.1.40' }),
  flag('quillet_oauth_authentication', false, {
    forced: false,
    disabledOnWeb: true,
    minAgentVersion: '1.1.99',
  }),
  flag('quillet_oauth_serversync', false, { forced: false, disabledOnWeb: true, minAgentVersion: '1.1.99' }),
  flag('firewall_manager_windows', true, { forced: true, minAgentVersion: '1.1.45' }),
  flag('firewall_manager_linux', false, { forced: false, minAgentVersion: '1.1.45' }),
  flag('desktop_auto_update', true, { disabledOnWeb: true }),
  flag('desktop_native_files', true, { disabledOnWeb: true }),
  flag('desktop_oauth', true, { disabledOnWeb: true }),
  flag('desktop_notifications', true, { disabledOnWeb: true }),
]

export type FeatureFlagKey = (typeof definitions)[number]['key']
export const FEATURE_FLAGS: readonly FeatureFlagDefinition[] = definitions
