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

/** What was edited between `before` and `after`, laid over `now`, which somebody else may have changed meanwhile. */
export function mergeEdits<Record extends object>(now: Record, before: object, after: object): Record {
  const merged = { ...now } as Values
  const [old, edited] = [before as Values, after as Values]
  for (const key of new Set([...Object.keys(old), ...Object.keys(edited)])) {
    const values = [merged[key], old[key], edited[key]]
    if (values.every(isPlainObject)) merged[key] = mergeEdits(values[0]!, values[1]!, values[2]!)
    else if (writeExactJson(old[key]) !== writeExactJson(edited[key])) merged[key] = edited[key]
  }
  return merged as Record
}
