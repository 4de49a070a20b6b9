import type { Failure } from '../protocol/envelope'

/** What was asked for isn't in the answer. */
export const unreadable: Failure = { status: 'error', error: 'unreadable', details: '' }

/** The agent got what was to change something, and its answer was lost. */
export const unanswered: Failure = { status: 'error', error: 'expired', details: '', mayBeDone: true }
