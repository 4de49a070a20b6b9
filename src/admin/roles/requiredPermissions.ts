/** Without these nobody can use the manager, so every role has them. */
export const REQUIRED_PERMISSION_KEYS = [
  'user.whoami',
  'agent.request_health',
  'agent.system_info',
  'agent.list_permissions',
] as const
