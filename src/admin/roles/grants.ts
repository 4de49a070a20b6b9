import type { Sides } from '@/core/editing/differences'
import { differenceOf, keepTicks } from '@/core/editing/keepTicks'
import type { ServerId } from '@/core/protocol/servers'
import type { RoleRecord } from '@/core/protocol/users'

/** What a role allows, and on which servers; none means all. */
export interface Grants {
  permissions: string[]
  servers: ServerId[]
}

export const grantsOf = ({ permissions, servers }: RoleRecord): Grants => ({
  permissions: permissions ?? [],
  servers: servers ?? [],
})

const isSame = (one: readonly ServerId[], other: readonly ServerId[]) => !differenceOf(one, other).length

export const areSameGrants = (one: Grants, other: Grants) =>
  isSame(one.permissions, other.permissions) && isSame(one.servers, other.servers)

/**
 * What was edited of a role, on top of what it has become. Since no servers mean all, they are one value: where both have
 * changed them, and differently, the agent's stand, and the merge `isContested`.
 */
export function mergeGrants({ base, mine, theirs }: Sides<Grants>) {
  const isEdited = !isSame(base.servers, mine.servers)
  const isContested =
    isEdited && !isSame(base.servers, theirs.servers) && !isSame(mine.servers, theirs.servers)
  return {
    permissions: keepTicks(base.permissions, mine.permissions, theirs.permissions),
    servers: [...(isEdited && !isContested ? mine : theirs).servers],
    isContested,
  }
}
