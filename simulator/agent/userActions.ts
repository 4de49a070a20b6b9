/*
 * Handles the requests about users, roles, audit events and user spaces, working directly on the
 * lists of the agent. Handlers that need an existing entry get it from `findUser`, `findRole` or
 * `findSpace`, which refuse an unknown name and return the object in the list itself, so assigning
 * to its fields is enough to store a change. Users refer to roles by name, which matters when a
 * role is deleted.
 */
import type { UserActions, UserSpace } from '@/core/protocol/users'
import type { ActionsOf } from './actions'
import type { SimulatedAgent } from './agent'
import { Refusal } from './refusal'
import { newPassword } from './users'

/**
 * Written compactly by area and then spread out: `role` becomes "role.create", "role.delete" and
 * "role.list". A blank separates two rights, so none may contain one.
 */
const permissions = Object.entries({
  user: 'whoami notify create delete give_roles revoke_roles list password_change',
  file: 'write read download update',
  agent: 'request_health system_info list_permissions enable_stdout list_actions operations mcp statistics',
  mod: 'download install',
  webhook: 'manage',
  server: 'stop deploy start a2s info list view update delete rcon stream',
  titles: 'request status list_supported',
  title: 'request_manifest versions_request status features',
  role: 'create delete list',
  users: 'audit',
  tasks: 'view update create delete',
  firewall: 'manage',
}).flatMap(([area, rights]) => rights.split(' ').map(right => `${area}.${right}`))

export const userActions: ActionsOf<UserActions> = {
  // Picks name and roles, so the passwords don't go out with the list.
  list_users: (_, { agent }) => ({
    parameters: { users: agent.users.all.map(({ name, roles }) => ({ username: name, roles })) },
  }),

  create_user({ username }, { agent }) {
    if (agent.users.find(username)) throw new Refusal('user-exists', `"${username}" is taken`)
    // No password is given, so `Users.add` makes a random one, and this answer tells it to the
    // caller.
    return { password: agent.users.add({ name: username, roles: ['default'] }).password }
  },

  delete_user({ username }, { agent }) {
    if (username === 'root') throw new Refusal('user-protected', 'The administrator stays')
    // Called for its refusal alone: `Users.remove` passes over an unknown name in silence.
    findUser(agent, username)
    agent.users.remove(username)
  },

  user_give_roles({ username, roles }, { agent }) {
    const user = findUser(agent, username)
    // The set drops duplicates: "default" plus "default" and "moderators" gives two roles, not
    // three.
    user.roles = [...new Set([...user.roles, ...roles])]
  },

  user_revoke_roles({ username, roles }, { agent }) {
    const user = findUser(agent, username)
    // Roles that the user doesn't have are ignored.
    user.roles = user.roles.filter(role => !roles.includes(role))
  },

  user_password({ user, password }, { agent }) {
    findUser(agent, user).password = password
  },

  password({ target_user, password }, { agent, session }) {
    // Ties the request to the name behind the session; `user_password` has no such condition.
    if (target_user !== session.user.name) throw new Refusal('permission-denied', 'This is another user')
    findUser(agent, target_user).password = password
  },

  list_permissions: () => ({
    parameters: { permissions: [...permissions, 'agent.plugins', 'agent.ping', 'agent.events'] },
  }),

  list_roles: (_, { agent }) => ({ parameters: { roles: agent.users.roles } }),

  // Inside this handler `permissions` is the list from the request and hides the constant of that
  // name above.
  create_role({ rolename, permissions }, { agent }) {
    if (agent.users.roles.some(role => role.name === rolename))
      throw new Refusal('role-exists', `"${rolename}" is taken`)
    // Without servers the role counts everywhere, until `role_update` names some.
    agent.users.roles.push({ name: rolename, permissions, servers: [] })
  },

  role_update({ role: name, permissions, servers }, { agent }) {
    // Replaces both lists as a whole and merges nothing.
    Object.assign(findRole(agent, name), { permissions, servers })
  },

  delete_role({ rolename }, { agent }) {
    if (['root', 'default'].includes(rolename)) throw new Refusal('role-protected', 'This role stays')
    const removed = findRole(agent, rolename)
    agent.users.roles = agent.users.roles.filter(role => role !== removed)
    // Users keep the mere name of a role. Without this step, a later role of the same name would
    // fall to its former holders.
    for (const user of agent.users.all) user.roles = user.roles.filter(role => role !== rolename)
  },

  // The period includes its start but not its end: one day since 1,000 covers 1,000 to 87,399, and
  // the next day begins at 87,400 without overlap. An event without a date counts as 0, and
  // without a `user` the events of everyone match.
  audit_events({ user, days, since }, { agent }) {
    const until = since + days * 86_400
    return {
      parameters: agent.auditEvents.filter(
        ({ date = 0, user: doer }) => (!user || doer === user) && date >= since && date < until,
      ),
    }
  },

  list_user_spaces: (_, { agent }) => ({ parameters: { user_spaces: agent.userSpaces } }),

  create_user_space({ id }, { agent }) {
    if (agent.userSpaces.some(space => space.id === id)) throw new Refusal('space-exists', `"${id}" is taken`)
    const folder = agent.host.os === 'windows' ? `C:\\velmora\\spaces\\${id}` : `/srv/velmora/spaces/${id}`
    const account = {
      system_username: `vm_${id}`,
      system_password: newPassword(),
      system_folder: folder,
    }
    // The stored record has the id beside the account data; the answer holds the account data
    // alone, including the new password.
    agent.userSpaces.push({ id, ...account })
    return { parameters: account }
  },

  remove_user_space({ id }, { agent }) {
    // An unknown id throws in `findSpace` before `splice` runs, so nothing is removed.
    agent.userSpaces.splice(agent.userSpaces.indexOf(findSpace(agent, id)), 1)
  },

  user_space_password_change({ id, new_password }, { agent }) {
    findSpace(agent, id).system_password = new_password
  },
}

function findUser(agent: SimulatedAgent, name: string) {
  const user = agent.users.find(name)
  if (!user) throw new Refusal('unknown-user', `There is no user "${name}"`)
  return user
}

function findRole(agent: SimulatedAgent, name: string) {
  const role = agent.users.roles.find(role => role.name === name)
  if (!role) throw new Refusal('unknown-role', `There is no role "${name}"`)
  return role
}

function findSpace(agent: SimulatedAgent, id: string): UserSpace {
  const space = agent.userSpaces.find(space => space.id === id)
  if (!space) throw new Refusal('unknown-space', `There is no user space "${id}"`)
  return space
}
