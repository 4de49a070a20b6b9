import type { Failure } from '@/core/protocol/envelope'

/** Why a question about names failed. An agent that is away says so in `details`. */
export const dnsFailure = ({ error, details, parameters }: Failure, otherwise: string) =>
  parameters?.error || (error === 'unsent' ? details : error) || otherwise
