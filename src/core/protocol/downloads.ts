import type { NoParameters } from './envelope'

export interface DownloadProgress {
  /** 0 to 100, by bytes. */
  percentage?: number
  /** 0 to 100, by files. */
  file_percentage?: number
  /** In bytes. */
  data?: { total?: number; downloaded?: number }
  files?: { total?: number; downloaded?: number }
}

/** One Steam download on a game host. Agents name its id in one of four places. */
export interface DownloadRecord {
  type?: string
  id?: string | number
  identifier?: string | number
  content?: string | number
  title?: string | number
  state?: string
  steam_cache_server?: string
  progress?: DownloadProgress
}

export interface DownloadActions {
  steam_list_downloads: { send: NoParameters; reply: { parameters?: { downloads?: DownloadRecord[] } } }
  steam_cancel_download: { send: { download_type: string; identifier: string }; reply: unknown }
}

export interface DownloadMessages {
  download_status: {
    type?: string
    id?: string | number
    title?: string
    steam_cache_server?: string
    parameters?: { state?: 'started' | 'progress' | 'completed'; progress?: DownloadProgress }
  }
}
