import type { AgentAction } from './envelope'

/** Actions that only ask, or change nothing that lasts. */
const questions: ReadonlySet<string> = new Set<AgentAction>([
  'whoami',
  'enable_stdout',
  'subscribe',
  'unsubscribe',
  'proxy',
  'request_system_info',
  'request_agent_health',
  'agent_metrics',
  'agent_statistics',
  'agent_config_read',
  'agent_check_windows_interactive_settings',
  'query_agent_events',
  'query_downloader_log',
  'list_actions',
  'list_sessions',
  'list_plugins',
  'dns_config',
  'dns_resolve',
  'mcp_token_status',
  'servers',
  'server',
  'server_a2s',
  'server_metrics',
  'query_server_metrics',
  'query_server_events',
  'server_rcon_read',
  'server_stream',
  'server_stream_cancel',
  'server_archives',
  'verify_server_snapshot',
  'server_gameconfig_read',
  'server_filetree',
  'server_filetree_summary',
  'read_file',
  'file_download',
  'file_upload',
  'query_backups',
  'backup_download',
  'list_backup_targets',
  'check_s3_backup_target',
  'application_list',
  'applications',
  'sql_databases_list',
  'title_mods',
  'mod',
  'server_mod_bindings',
  'refresh_workshop_mod',
  'plugin_manager_discover',
  'list_supported_titles',
  'titles_status',
  'title_features',
  'steam_list_downloads',
  'steam_status',
  'steam_selftest',
  'steam_refresh_content_servers',
  'list_available_steam_servers',
  'list_excluded_steam_servers',
  'firewall_list',
  'tasks_list',
  'task_info',
  'task_operations_list',
  'query_task_executions',
  'list_users',
  'list_permissions',
  'list_roles',
  'list_user_spaces',
  'audit_events',
  'list_webhooks',
  'get_webhook_events',
  'list_webhook_deliveries',
])

/** They fail after ten seconds without an answer, since the operator will want to press again soon. */
const urgent: ReadonlySet<string> = new Set<AgentAction>([
  'server_kill',
  'server_force_kill',
  'server_rcon_send',
])

/** Thousands of files can go with these. */
const removals: ReadonlySet<string> = new Set<AgentAction>(['server_remove', 'delete_file'])

/** Without an answer nobody knows whether the agent has done it. */
export const changesSomething = (action: AgentAction) => !questions.has(action)

/** How long an agent may take to answer where nothing else is said. A drawer can't be closed for as long. */
export function patienceMs(action: AgentAction) {
  if (removals.has(action)) return 600_000
  return changesSomething(action) && !urgent.has(action) ? 30_000 : 10_000
}
