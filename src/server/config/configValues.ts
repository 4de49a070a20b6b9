import type { GameConfigDocument } from '@/core/protocol/gameConfig'
import { isPlainObject } from '@/core/values/isPlainObject'
import type { ConfigValidationRule } from './schemas/gameConfigSchema'

/** What is typed into a configuration holds no real line breaks, but the two characters "\" and "n". */
export const escapeLineBreaks = (text: string) => text.replaceAll('\n', '\\n')

/** The same for a whole configuration; texts in lists stay. */
export function escapeConfigNewlines(document: GameConfigDocument): GameConfigDocument {
  const escape = (value: unknown) => {
    if (typeof value === 'string') return escapeLineBreaks(value)
    return isPlainObject(value) ? escapeConfigNewlines(value) : value
  }
  return Object.fromEntries(Object.entries(document).map(([key, value]) => [key, escape(value)]))
}

/**
 * What a number field stores: nothing typed stays an empty text, and what is no number stays as it was typed. Long
 * integers keep every digit.
 */
export function readNumber(text: string): number | bigint | string {
  const digits = /^\s*([-+]?\d+)\s*$/.exec(text)?.[1]
  const number = Number.parseFloat(text)
  if (digits && !Number.isSafeInteger(number)) return BigInt(digits)
  return Number.isFinite(number) ? number : text
}

/** The texts "false" and "0" mean off in every game, whatever JavaScript thinks of them. */
export const isOn = (value: unknown) => !!value && !/^(false|0)$/i.test(String(value))

/** What is wrong with a value; nothing of it keeps the operator from saving. */
export function findFaults(value: unknown, rule: ConfigValidationRule | undefined): string[] {
  if (!rule) return []
  const { type, min, max, required } = rule
  const isMissing = value === '' || value === undefined
  const faults = required && (isMissing || value === null) ? ['This parameter is required'] : []
  if (type !== 'number' || isMissing) return faults

  const number = Number.parseFloat(String(value))
  if (Number.isNaN(number)) return [...faults, 'Must be a valid number']
  if (min !== undefined && number < min) faults.push(`Must be at least ${min}`)
  if (max !== undefined && number > max) faults.push(`Must be at most ${max}`)
  return faults
}
