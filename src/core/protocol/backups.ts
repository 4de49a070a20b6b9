import type { NoParameters } from './envelope'
import type { ServerId } from './servers'

/** One file or folder in a backup. Sizes are in bytes. */
export interface BackupEntry {
  original_filepath?: string
  /** Unique in the backup. */
  backup_filepath?: string
  is_folder?: boolean
  original_size?: number
  compressed_size?: number
}

export interface BackupRecord {
  /** Also the time of creation, in ms since 1970. */
  id: number | string
  info?: {
    /** Missing, empty or "local" for a backup on the host itself. */
    target_type?: string
    /** The id of the backup target. */
    target?: string
    backup_entries?: BackupEntry[]
  }
}

/** Storage outside of the host. */
export interface BackupTarget {
  id: string
  type?: string
  bucket?: string
  endpoint?: string
  location?: string
  mode?: 'hostname' | 'path'
  access_key?: string
  secret_key?: string
  bytes_stored?: number
  status?: string | { ok?: boolean; status?: string; error?: string }
}

/** `location` is left out when there is none. */
export interface BackupTargetSettings {
  mode: 'hostname' | 'path'
  endpoint: string
  bucket: string
  access_key: string
  secret_key: string
  location?: string
}

export interface BackupActions {
  query_backups: {
    send: {
      server: ServerId
      count: number
      /** The cursor of an earlier reply. The answer begins with the record at the cursor. */
      from?: string
      /** In ms since 1970. */
      since?: number
      /** "local" or the id of a target. */
      location?: string
    }
    reply: {
      parameters?: {
        /** Newest first. */
        backups?: BackupRecord[]
        data?: { to?: string | number | null; total_count?: number | string }
        /** Backups lie in a folder that is no longer the current one. */
        backup_migration?: boolean
      }
    }
  }
  create_backup: { send: { server: ServerId }; reply: unknown }
  delete_backup: { send: { server: ServerId; backup_id: string }; reply: unknown }
  restore_backup: { send: { server: ServerId; backup_id: string | number }; reply: unknown }
  /** One token for each entry of the backup, in their order. */
  backup_download: {
    send: { server: ServerId; backup_id: string }
    reply: { parameters?: { tokens?: string[] } }
  }
  backup_migration: {
    send: { server: ServerId }
    reply: { parameters?: { moved?: number; skipped?: number } }
  }
  wipe_backups: { send: { server: ServerId }; reply: unknown }

  list_backup_targets: { send: NoParameters; reply: { parameters?: { backup_targets?: BackupTarget[] } } }
  /** A failed check can come with the status "ok". */
  check_s3_backup_target: {
    send: BackupTargetSettings
    reply: { parameters?: { backup_target?: { status?: BackupTarget['status'] } } }
  }
  create_backup_target: { send: BackupTargetSettings & { type: 's3' }; reply: unknown }
  /** What is left out keeps its value. */
  update_backup_target: { send: { id: string } & Partial<BackupTargetSettings>; reply: unknown }
  delete_backup_target: { send: { id: string; remove_backups: boolean }; reply: unknown }
}
