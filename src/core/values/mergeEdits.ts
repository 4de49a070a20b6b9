import { isPlainObject } from './isPlainObject'

/**
 * What `mine` changed since `base`, on top of `theirs`, so that two who edit the same record undo nothing of each other.
 * Lists count as a whole. The result shares parts with all three.
 */
export function mergeEdits<Value>(base: Value, mine: Value, theirs: Value): Value {
  if (isSame(mine, base)) return theirs
  if (!isPlainObject(mine) || !isPlainObject(theirs)) return mine
  const before: Record<string, unknown> = isPlainObject(base) ? base : {}
  const names = new Set([...Object.keys(theirs), ...Object.keys(mine)])
  const merged = [...names].map(name => [name, mergeEdits(before[name], mine[name], theirs[name])])
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined)) as Value
}

const isSame = (one: unknown, other: unknown): boolean =>
  isPlainObject(one) && isPlainObject(other)
    ? Object.keys({ ...one, ...other }).every(name => isSame(one[name], other[name]))
    : JSON.stringify(one) === JSON.stringify(other)
