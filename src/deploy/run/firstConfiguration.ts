/*
 * Builds server configurations from a record and fixed defaults. Keys bound to an agent version
 * are spread in, so for an older agent they are absent altogether and not merely undefined. The
 * variant for DayZ is laid over such a configuration and replaces its log storage and launch
 * parameters outright.
 */
import { isAgentVersionAtLeast } from '@/core/access/versions'
import type { ServerRecord } from '@/core/protocol/servers'
import type { ServerConfiguration } from '@/core/protocol/serverUpkeep'

/** How a server is set up when it is new. Agents before a version refuse the keys that it brought. */
export function firstConfiguration(record: ServerRecord, agentVersion?: string): ServerConfiguration {
  const { process = {}, environment = {} } = record
  // Backups and log storage in the record are taken whole: defaults don't fill single keys that
  // they lack.
  return {
    ip: process.ip,
    ports: process.ports,
    rcon_password: process.rcon_password,
    launch_params: process.launch_params,
    affinity_mask: -1,
    backups: process.backups ?? {
      at_startup: false,
      enabled: false,
      filelist: [],
      interval: 60,
      maximum_keep_time: 7,
      ...intervalBackupPaths(agentVersion),
    },
    priority_level: null,
    notifications: {},
    priorityApiKey: environment.priorityApiKey,
    priorityServer: environment.priorityServer,
    log_storage: environment.log_storage ?? { enabled: true, maximum_keep: 7 },
    launch_on_startup: false,
    process_monitoring: false,
    restore_mods_on_startup: false,
    lifeness_probe: { enabled: true, interval: 30, max_failures: 3, reset_failures: false },
    ...(isAgentVersionAtLeast(agentVersion, '1.1.45') && { try_interactive_execution: true }),
  }
}

/**
 * For 1.1.48 this spreads nothing into the backups, for 1.1.49 an empty list.
 */
export const intervalBackupPaths = (agentVersion?: string) =>
  isAgentVersionAtLeast(agentVersion, '1.1.49') ? { interval_backups_paths: [] } : {}

/** DayZ says what it does only when it is told to. */
export const dayzConfiguration = (configuration: ServerConfiguration): ServerConfiguration => ({
  ...configuration,
  log_storage: { enabled: true, maximum_keep: 30 },
  launch_params: ['-dologs', '-adminlog'],
})
