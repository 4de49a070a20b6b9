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
