import type { Failure } from '../protocol/envelope'

/** The agent itself said no. Else it may still answer: it was away, too slow or not understood. */
export const isRefused = ({ error }: Failure) => !['expired', 'unsent', 'lost', 'unreadable'].includes(error)
