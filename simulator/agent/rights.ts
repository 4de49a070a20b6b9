/*
 * Decides whether a signed-in user may carry out an action, and throws a Refusal with the code
 * "permission-denied" when not. The action's name is looked up in a table, and the right found
 * there is sought in a list that the user holds: either the one for the server named in the
 * parameters or the general one. Nothing is returned or stored, so a call that comes back without
 * throwing means consent.
 */
import type { Parameters } from './actions'
import { Refusal } from './refusal'
import type { Rights } from './users'

/** The right that an action needs. Actions that aren't listed are open to everybody who is signed in. */
const neededRights: Record<string, string> = {
  enable_stdout: 'agent.enable_stdout',
  list_permissions: 'agent.list_permissions',
  list_plugins: 'agent.plugins',
  query_agent_events: 'agent.events',
  servers: 'server.list',
  server: 'server.view',
  server_deploy: 'server.deploy',
  server_start: 'server.start',
  server_stop: 'server.stop',
  server_stop_cancel: 'server.stop',
  server_restart: 'server.stop',
  server_kill: 'server.stop',
  server_force_kill: 'server.stop',
  server_remove: 'server.delete',
  server_update: 'server.update',
  server_rcon_send: 'server.rcon',
  server_stream: 'server.stream',
  read_file: 'file.read',
  server_filetree: 'file.read',
  write_file: 'file.update',
  delete_file: 'file.update',
  move_file: 'file.update',
  file_zip: 'file.update',
  file_unzip: 'file.update',
  file_download: 'file.download',
  file_upload: 'file.update',
  list_users: 'user.list',
  create_user: 'user.create',
  delete_user: 'user.delete',
  user_give_roles: 'user.give_roles',
  user_revoke_roles: 'user.revoke_roles',
  user_password: 'user.password_change',
  list_roles: 'role.list',
  create_role: 'role.create',
  role_update: 'role.create',
  delete_role: 'role.delete',
  audit_events: 'users.audit',
  tasks_list: 'tasks.view',
  task_create: 'tasks.create',
  task_update: 'tasks.update',
  task_delete: 'tasks.delete',
  firewall_list: '*',
  firewall_rule_create: '*',
  firewall_rule_update: '*',
  firewall_rule_delete: '*',
  steam_status: '*',
  steam_authorize: '*',
  steam_forget: '*',
  steam_selftest: '*',
  list_available_steam_servers: 'root.internals',
  list_excluded_steam_servers: 'root.internals',
  steam_refresh_content_servers: 'root.internals',
  plugin_download: '*',
  agent_config_read: '*',
  agent_config_write: '*',
  agent_config_reload: '*',
  list_backup_targets: 'server.update',
  check_s3_backup_target: 'server.update',
  create_backup_target: 'server.update',
  update_backup_target: 'server.update',
  delete_backup_target: 'server.update',
  list_user_spaces: '*',
  create_user_space: '*',
  remove_user_space: '*',
  user_space_password_change: '*',
}

/** The agent judges for itself; what the manager hides or shows is only politeness. */
export function checkRight(rights: Rights, action: string, parameters: Parameters) {
  const needed = neededRights[action]
  if (!needed) return
  // An id may arrive as a number, while the keys of `server_permissions` are strings.
  const server = parameters.server === undefined ? undefined : String(parameters.server)
  // One entry for any server is enough to make the user scoped. With `permissions` ['server.stop']
  // and `server_permissions` { a: ['server.view'] }, a `server_stop` on "b" finds an empty list
  // and is refused; the general list isn't consulted. An action without a `server` parameter is
  // still judged by the general list.
  const isScoped = server !== undefined && Object.keys(rights.server_permissions).length > 0
  const held = isScoped ? (rights.server_permissions[server] ?? []) : rights.permissions
  // A held "*" covers every right. Where the table itself asks for "*", no narrower right will do.
  if (!held.includes('*') && !held.includes(needed))
    throw new Refusal('permission-denied', `This needs the right ${needed}`)
}
