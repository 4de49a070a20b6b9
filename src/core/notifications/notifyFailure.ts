import { reasonOf } from '../asking/reasonOf'
import type { Failure } from '../protocol/envelope'
import type { TextKey } from '../texts/keys'
import { translate } from '../texts/texts'
import { notify } from './notificationService'

/** Tells the operator why an agent didn't do something: the text says what it was and names `{error}`. */
export function notifyFailure(key: TextKey, failure: Failure, more: Record<string, unknown> = {}) {
  notify({ type: 'error', title: translate(key, { error: reasonOf(failure), ...more }) })
}
