import { plainCopy } from '../values/exactNumbers'
import { differingPaths, mergeEdits, type Sides } from './differences'

/**
 * `mergeEdits` for a form that may be saved again. A save without an answer has perhaps arrived all the same: then the
 * next one begins with what it sent, or an edit that is taken back would return.
 *
 *     const merge = mergeSaves<TaskSettings>()
 *     const settings = merge({ base: asOpened, mine: asEdited, theirs: asTheAgentHoldsIt })
 */
export function mergeSaves<Value extends object>(merge: (sides: Sides<Value>) => Value = mergeEdits) {
  let sent: Value | undefined
  let arrived: Value | undefined

  return ({ base, mine, theirs }: Sides<Value>): Value => {
    const known = { base: arrived ?? base, theirs }
    if (sent && !differingPaths(merge({ ...known, mine: sent }), theirs).length) known.base = arrived = sent
    sent = plainCopy(mine)
    return merge({ ...known, mine })
  }
}
