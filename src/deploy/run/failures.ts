/*
 * Shapes a fault found on this side like an error reply.
 */
import type { Failure } from '@/core/protocol/envelope'

export const failure = (error: string, details = ''): Failure => ({ status: 'error', error, details })
