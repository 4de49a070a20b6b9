import type { GameConfigDocument } from '@/core/protocol/gameConfig'
import { isPlainObject } from '@/core/values/isPlainObject'
import type { ConfigStyle } from './schemas/gameConfigSchema'

/** The names of the members that lead to a key's value. */
const pathOf = (key: string, style: ConfigStyle) => (style === 'key_value' ? [key] : key.split('.'))

/** Undefined for a key that is absent, also because an object on the way is missing or null. */
export function readKey(document: GameConfigDocument, key: string, style: ConfigStyle): unknown {
  let value: unknown = document
  for (const name of pathOf(key, style)) {
    if (!isPlainObject(value) || !Object.hasOwn(value, name)) return undefined
    value = value[name]
  }
  return value
}

/**
 * A copy with another value for the key, or without the key for undefined. Missing objects on the way are made. Where
 * a text or a list stands in the way, the document comes back as it is.
 */
export const writeKey = (document: GameConfigDocument, key: string, value: unknown, style: ConfigStyle) =>
  writeMember(document, pathOf(key, style), value)

function writeMember(
  holder: GameConfigDocument,
  [name = '', ...deeper]: string[],
  value: unknown,
): GameConfigDocument {
  if (deeper.length) {
    const inner = Object.hasOwn(holder, name) ? (holder[name] ?? undefined) : undefined
    if (inner === undefined ? value === undefined : !isPlainObject(inner)) return holder
    const changed = writeMember((inner as GameConfigDocument) ?? {}, deeper, value)
    return changed === inner ? holder : { ...holder, [name]: changed }
  }
  if (value !== undefined) return { ...holder, [name]: value }
  if (!Object.hasOwn(holder, name)) return holder
  return Object.fromEntries(Object.entries(holder).filter(([other]) => other !== name))
}
