import { isPlainObject } from '../values/isPlainObject'
import { writeExactJson } from '../values/exactNumbers'

type Values = Record<string, unknown>

/**
 * The dotted paths at which two records differ. Lists count as a whole and in their order; a member that is absent is
 * the same as one that holds nothing.
 */
export function differingPaths(before: object, after: object, parent = ''): string[] {
  const [old, now] = [before as Values, after as Values]
  return [...new Set([...Object.keys(old), ...Object.keys(now)])].flatMap(key => {
    const path = `${parent}${key}`
    const [one, other] = [old[key], now[key]]
    if (isPlainObject(one) && isPlainObject(other)) return differingPaths(one, other, `${path}.`)
    return writeExactJson(one) === writeExactJson(other) ? [] : [path]
  })
}

/**
 * What `mine` changed since `base`, on top of `theirs`, so that two who edit the same record undo nothing of each other.
 * Lists count as a whole. The result shares parts with all three.
 */
export function mergeEdits<Value>({ base, mine, theirs }: Record<'base' | 'mine' | 'theirs', Value>): Value {
  if (!differingPaths({ value: base }, { value: mine }).length) return theirs
  if (!isPlainObject(mine) || !isPlainObject(theirs)) return mine
  const before: Values = isPlainObject(base) ? base : {}
  const merged = [...new Set([...Object.keys(theirs), ...Object.keys(mine)])].map(key => [
    key,
    mergeEdits({ base: before[key], mine: mine[key], theirs: theirs[key] }),
  ])
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined)) as Value
}
