import type { Component } from 'vue'

/**
 * With "key_value", a key names one member of a flat configuration, dots included. With every other style, a key with
 * dots is a path into nested objects.
 */
export type ConfigStyle = 'key_value' | 'json' | 'nested_key_value' | 'nested_json'

/** What the editor knows about the configuration of a game. */
export interface GameConfigSchema {
  style: ConfigStyle
  /** The configuration tab uses the schema's own editor for the game. */
  useV2: boolean
  /** The game maker's documentation of the configuration. */
  docsUrl?: string
  tabs: ConfigSchemaTab[]
  easyView: { enabled: boolean; groups: ConfigParameterGroup[] }
  /** The operator sees these keys but can't change them. */
  blockedKeys?: string[]
  /** The server's settings decide about these keys. */
  systemManagedKeys?: string[]
  validation: Record<string, ConfigValidationRule>
  /** Explains a parameter where it stands under its own name. */
  describe?: (key: string) => string
}

export interface ConfigSchemaTab {
  /** The editor opens on "easy", or else on the first tab. */
  id: string
  title: string
  icon?: Component
  type: 'easy' | 'raw'
  /** The ids of the groups that the tab shows; without them it shows all. */
  groups?: string[]
}

export interface ConfigParameterGroup {
  id: string
  title: string
  icon?: Component
  parameters: ConfigParameter[]
}

export interface ConfigParameter {
  key: string
  label: string
  type: 'string' | 'number' | 'boolean' | 'textarea' | 'select'
  /** Shown while the configuration lacks the key; never written by itself. */
  default?: unknown
  /** Hints for the field, which takes other numbers too. */
  min?: number
  max?: number
  step?: number
  unit?: string
  rows?: number
  options?: ConfigOption[]
  placeholder?: string
  tooltip?: string
  description?: string
  /** With false, the parameter shows only while its key exists. */
  showAlways?: boolean
  /** A button beside the field draws a number. */
  randomizable?: boolean
  /** While this other key exists, the field can't be changed, for the reason in `disabledHint`. */
  disabledWhenKeyPresent?: string
  disabledHint?: string
  deprecatedSwap?: DeprecatedSwap
}

/** Another key has replaced the parameter; a button puts the value over. */
interface DeprecatedSwap {
  targetKey: string
  message: string
  buttonLabel: string
  /** Undefined leaves what the other key has. */
  map: (stored: unknown) => unknown
}

export type ConfigOption = string | number | { value: string | number; label?: string }

export interface ConfigValidationRule {
  type: 'number' | 'text'
  min?: number
  max?: number
  required: boolean
}

export const numberRule = (min?: number, max?: number): ConfigValidationRule => ({
  type: 'number',
  min,
  max,
  required: false,
})
