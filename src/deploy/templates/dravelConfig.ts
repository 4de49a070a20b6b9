import { isPlainObject } from '@/core/values/isPlainObject'
import { parseJson } from '@/core/values/parseJson'
import type { ServerRecord } from '@/core/protocol/servers'
import type { ServerConfiguration } from '@/core/protocol/serverUpkeep'
import { intervalBackupPaths } from '../run/firstConfiguration'

/** What a dravel.cfg says that a server can take over. */
export interface DravelConfig {
  general: { logrotate?: boolean; keep_logs?: number }
  backup: {
    startup?: boolean
    scheduled?: boolean
    /** In seconds. */
    scheduled_interval?: number
    /** In days. */
    keep_time?: number
  }
  server: { launch_parameters?: string[] | string | null }
  process: { affinity?: { enabled?: boolean; mask?: number } }
  mods: { file_id?: string | number; directory?: string; server_side?: boolean }[]
  torvex?: { service_api_key?: string; service_id?: string }
}

const members = ['debug', 'general', 'backup', 'server', 'process', 'mods']

/** Nothing for a text that is no such file. */
export function readDravelConfig(text: string): DravelConfig | undefined {
  const config = parseJson(text)
  if (!isPlainObject(config) || !members.every(name => name in config)) return undefined
  return config as unknown as DravelConfig
}

/** The name of a member that the file lacks although a server needs it. */
export function missingMember({ general, backup, server, process, mods, torvex }: DravelConfig) {
  const needed = { general, backup, server, 'process.affinity': process?.affinity, torvex }
  return Object.entries(needed).find(([, value]) => !value)?.[0] ?? (Array.isArray(mods) ? undefined : 'mods')
}

/** The settings of the file for a new server, which keeps its address and password. */
export function dravelConfiguration(
  { general, backup, server, process, torvex }: DravelConfig,
  created: ServerRecord,
  agentVersion?: string,
): ServerConfiguration {
  const { ip, ports, rcon_password, launch_params } = created.process ?? {}
  return {
    ip,
    ports,
    rcon_password,
    launch_params: (server.launch_parameters || launch_params) as string[] | undefined,
    affinity_mask: process.affinity?.enabled ? process.affinity.mask : -1,
    backups: {
      at_startup: backup.startup ?? false,
      enabled: Boolean(backup.startup || backup.scheduled),
      filelist: ['mpmissions', 'profiles'],
      interval: backup.scheduled ? (backup.scheduled_interval ?? 0) / 60 : 0,
      maximum_keep_time: backup.keep_time || 7,
      ...intervalBackupPaths(agentVersion),
    },
    priorityApiKey: torvex?.service_api_key,
    priorityServer: torvex?.service_id,
    log_storage: { enabled: general.logrotate, maximum_keep: general.keep_logs },
    launch_on_startup: false,
    process_monitoring: false,
    restore_mods_on_startup: false,
  }
}
