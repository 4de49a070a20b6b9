import { reasonOf } from '../asking/reasonOf'
import type { Failure } from '../protocol/envelope'
import type { TextKey } from '../texts/keys'
import { translate } from '../texts/texts'
import { notify } from './notificationService'

/** As of every notification. */
interface Options {
  about?: string
  duration?: number
  /** What the agent was asked to do. Said where nobody knows whether it did, since the operator may be elsewhere by then. */
  act?: TextKey
}

/**
 * Tells the operator why an agent didn't do something. The text says what it was; the reason stands where it names
 * `{error}`, else below it, and `names` has what it names besides. What may have been done isn't called failed: a warning
 * says that nobody knows.
 */
export function notifyFailure(
  key: TextKey,
  failure: Failure,
  { names, ...options }: Options & { names?: Record<string, unknown> } = {},
) {
  const error = reasonOf(failure)
  const isNamed = translate(key).includes('{error}')
  tellFailure(translate(key, { error, ...names }), failure, { reason: isNamed ? '' : error, ...options })
}

/** The same for screens that speak English by design: `title` says what failed. */
export function tellFailure(
  title: string,
  failure: Failure,
  { reason = reasonOf(failure), act, ...options }: Options & { reason?: string } = {},
) {
  if (failure.mayBeDone)
    notify({ type: 'warning', title: act && translate(act), text: reasonOf(failure), ...options })
  else notify({ type: 'error', title, text: reason, ...options })
}
