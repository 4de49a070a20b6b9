import { reasonOf } from '../asking/reasonOf'
import type { Failure } from '../protocol/envelope'
import type { TextKey } from '../texts/keys'
import { translate } from '../texts/texts'
import { notify } from './notificationService'

/**
 * Tells the operator why an agent didn't do something. The text says what it was; the reason stands where it names
 * `{error}`, else below it.
 */
export function notifyFailure(key: TextKey, failure: Failure, names: Record<string, unknown> = {}) {
  const error = reasonOf(failure)
  const text = translate(key).includes('{error}') ? undefined : error
  notify({ type: 'error', title: translate(key, { error, ...names }), text })
}
