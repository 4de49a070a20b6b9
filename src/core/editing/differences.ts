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

/** A record as it was read, as it is edited here, and as the agent holds it now. */
export type Sides<Value> = Record<'base' | 'mine' | 'theirs', Value>

/**
 * What `mine` changed since `base`, on top of `theirs`, so that two who edit the same record undo nothing of each other.
 * Lists count as a whole. The result shares parts with all three.
 */
export function mergeEdits<Value>({ base, mine, theirs }: Sides<Value>): Value {
  if (!differingPaths({ value: base }, { value: mine }).length) return theirs
  if (!isPlainObject(mine) || !isPlainObject(theirs)) return mine
  const before: Values = isPlainObject(base) ? base : {}
  const merged = [...new Set([...Object.keys(theirs), ...Object.keys(mine)])].map(key => [
    key,
    mergeEdits({ base: before[key], mine: mine[key], theirs: theirs[key] }),
  ])
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined)) as Value
}

/** The members that lead to a list, and what the agent holds in it. */
export interface ContestedList {
  path: string[]
  entries: unknown[]
}

/**
 * The lists that were edited here, and lack what others have done to them since: `mergeEdits` would undo that, so whoever
 * saves is asked first. An absent list is an empty one.
 */
export function contestedLists({ base, mine, theirs }: Sides<unknown>, path: string[] = []): ContestedList[] {
  if ([base, mine, theirs].some(Array.isArray)) {
    const textsOf = (list: unknown) => [list ?? []].flat().map(entry => writeExactJson(entry))
    const isContested = lacksChanges(textsOf(base), textsOf(mine), textsOf(theirs))
    return isContested ? [{ path, entries: Array.isArray(theirs) ? theirs : [] }] : []
  }
  const [before, edited, now] = [base, mine, theirs].map(part => (isPlainObject(part) ? part : {}))
  return [...new Set([...Object.keys(edited!), ...Object.keys(now!)])].flatMap(name =>
    contestedLists({ base: before![name], mine: edited![name], theirs: now![name] }, [...path, name]),
  )
}

/** Who was asked may have put in by hand what others have added. */
function lacksChanges(before: string[], edited: string[], now: string[]) {
  const isSame = (one: string[], other: string[]) => one.join('\n') === other.join('\n')
  if (isSame(before, edited) || isSame(before, now)) return false
  const shared = edited.filter(entry => now.includes(entry))
  const notRemovedHere = now.filter(entry => edited.includes(entry) || !before.includes(entry))
  const isRemovedThere = (entry: string) => before.includes(entry) && !now.includes(entry)
  return !isSame(shared, notRemovedHere) || edited.some(isRemovedThere)
}
