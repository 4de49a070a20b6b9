/** The types by which agents declare the parameters of their actions. Any other name means a text. */
type FieldKind = 'number' | 'bool' | 'text'

export function kindOf(type: string): FieldKind {
  if (type === 'number' || type === 'int') return 'number'
  return type === 'bool' ? 'bool' : 'text'
}

/** "int" for "list[int]", nothing for a type that is no list. */
export const itemTypeOf = (type: string) => /^list\[(.*)\]$/.exec(type)?.[1]

export const startValueOf = (type: string) => (itemTypeOf(type) === undefined ? '' : [])

/** What a field holds. An emptied number is an empty text, and Steam ids keep all of their digits. */
export function valueOf(kind: FieldKind, field: { value: string; checked: boolean }) {
  if (kind === 'bool') return field.checked
  if (kind === 'text' || field.value === '') return field.value
  const number = Number(field.value)
  return Number.isInteger(number) && !Number.isSafeInteger(number) && /^-?\d+$/.test(field.value)
    ? BigInt(field.value)
    : number
}

/** The item that the pending value becomes; nothing when it can't be one yet. */
export function newItem(type: string, pending: unknown): unknown {
  if (pending === undefined || pending === '') return undefined
  if (kindOf(type) !== 'number')
    return kindOf(type) === 'bool' ? pending === true || pending === 'true' : pending
  if (typeof pending === 'bigint') return pending
  const whole = Math.trunc(Number(pending))
  return Number.isFinite(whole) ? whole : undefined
}
