import { askAgent } from '@/core/asking/askAgent'
import { rememberSaves } from '@/core/editing/recentSaves'
import type { RoleRecord } from '@/core/protocol/users'
import { grantsOf, type Grants } from './grants'

const saves = rememberSaves<Grants>()
const keyOf = (agent: string, { name }: RoleRecord) => `${agent}\n${name}`

/** The roles of an agent, also where it still lists one as it was before a save. */
export async function askRoles(agent: string) {
  const reply = await askAgent(agent, 'list_roles', {})
  if (reply.status === 'error') return reply
  const roles: RoleRecord[] = (reply.parameters?.roles ?? []).map(role => ({
    ...role,
    ...saves.correct(keyOf(agent, role), grantsOf(role)),
  }))
  return { status: 'ok' as const, roles }
}

/** Puts `grants` in place of those of a role that was just asked for. */
export async function updateRole(agent: string, role: RoleRecord, grants: Grants) {
  const reply = await askAgent(agent, 'role_update', { role: role.name, ...grants })
  if (reply.status === 'ok') saves.add(keyOf(agent, role), grantsOf(role), grants)
  return reply
}
