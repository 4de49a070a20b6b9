import type { Failure } from '../protocol/envelope'
import type { TextKey } from '../texts/keys'
import { translate } from '../texts/texts'
import { notify } from './notificationService'

/** Tells the operator why an agent didn't do something: the text names `{error}` and `{details}`. */
export function notifyFailure(key: TextKey, failure: Failure, more: Record<string, unknown> = {}) {
  const { error, details } = failure
  notify({ type: 'error', title: translate(key, { error, details: details ?? '', ...more }) })
}
