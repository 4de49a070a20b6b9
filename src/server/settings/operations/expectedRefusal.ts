import { usesServerPermissionMap } from '@/core/access/permissions'
import { isRefused } from '@/core/asking/isRefused'
import type { Failure } from '@/core/protocol/envelope'

/** Users with rights for single servers are refused what is the agent's own. For them that is no fault. */
export const isExpectedRefusal = (agent: string, failure: Failure) =>
  isRefused(failure) && usesServerPermissionMap(agent)
