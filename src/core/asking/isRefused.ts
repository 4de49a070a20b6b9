import type { Failure } from '../protocol/envelope'

/** These are said by the page. */
const OWN_ERRORS = ['expired', 'unsent', 'lost', 'unreadable', 'too_long', 'in_use']

/** The agent itself said no. Else it may still answer: it was away, too slow or not understood. */
export const isRefused = ({ error, mayBeDone }: Failure) => !mayBeDone && !OWN_ERRORS.includes(error)
