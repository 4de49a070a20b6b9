/*
 * Simulates downloads step by step and lets clients list or cancel them. `run` puts a download
 * into `running`, announces its progress and finally logs it. `cancel` and `forget` don't stop
 * `run` directly: they take the download out of `running` and set a flag, which `run` notices
 * after its current wait.
 */
import type { DownloadLogEntry } from '@/core/protocol/agentUpkeep'
import type { DownloadActions, DownloadRecord } from '@/core/protocol/downloads'
import type { ActionsOf } from './actions'
import type { SimulatedAgent } from './agent'
import { Refusal } from './refusal'
import { unixSeconds } from './server'

/**
 * Counted from 0 to 5 inclusive, this gives six progress messages: 0, 20, 40, 60, 80 and 100
 * percent.
 */
const STEPS = 5

interface Download extends DownloadRecord {
  type: string
  id: string | number
  isCancelled?: boolean
}

/** What the agent downloads from Steam: it announces every download, its progress and its end. */
export class Downloads {
  readonly running: Download[] = []
  /** Newest first. */
  readonly log: DownloadLogEntry[] = []
  /** False keeps downloads secret: neither pushed nor listed. */
  areAnnounced = true

  constructor(private agent: SimulatedAgent) {}

  /** Resolves with false when it was cancelled. */
  async run(type: 'title' | 'mod_steam', id: string | number, sizeBytes = 800_000_000): Promise<boolean> {
    const download: Download = { type, id, state: 'started', steam_cache_server: 'cache4-fra1.steam.example' }
    this.running.push(download)
    this.announce(download)

    for (let step = 0; step <= STEPS && !download.isCancelled; step++) {
      const percentage = (100 * step) / STEPS
      download.state = 'progress'
      // At step 2 of 800,000,000 bytes this reports 40 percent, 320,000,000 bytes and 96 files.
      download.progress = {
        percentage,
        file_percentage: percentage,
        data: { total: sizeBytes, downloaded: Math.round((sizeBytes * step) / STEPS) },
        files: { total: 240, downloaded: Math.round((240 * step) / STEPS) },
      }
      this.announce(download)
      await this.agent.work()
    }
    this.keep(download)
    // Whoever cancelled it has already removed it from `running`. Going on would make `indexOf`
    // give -1 and drop another download from the end. No closing message is sent in this case.
    if (download.isCancelled) return false
    this.running.splice(this.running.indexOf(download), 1)
    download.state = 'completed'
    this.announce(download)
    return true
  }

  /** As after a restart of the agent. */
  forget() {
    // `splice(0)` empties the list and hands over its entries in one go.
    for (const download of this.running.splice(0)) download.isCancelled = true
  }

  cancel(type: string, id: string) {
    // Ids may be numbers, while the request brings text.
    const download = this.running.find(running => running.type === type && String(running.id) === id)
    if (!download) throw new Refusal('download-error', 'There is no such download')
    download.isCancelled = true
    this.running.splice(this.running.indexOf(download), 1)
  }

  private announce({ type, id, state, steam_cache_server, progress }: Download) {
    // Silences only the messages; the download still runs and reaches the log.
    if (!this.areAnnounced) return
    this.agent.push({
      action: 'download_status',
      type,
      id,
      steam_cache_server,
      parameters: { state, progress: state === 'progress' ? progress : undefined },
    })
  }

  /**
   * Called for both outcomes, with the flag deciding which one is logged.
   */
  private keep({ type, id, isCancelled }: Download) {
    this.log.unshift({
      status: isCancelled ? 'download.failed' : 'download.completed',
      reason: isCancelled ? 'cancelled' : '',
      date: unixSeconds(new Date()),
      op_id: `op-${this.log.length + 1}`,
      details: { type, entity_id: id, downloader_type: 'steam' },
    })
  }
}

export const downloadActions: ActionsOf<DownloadActions> = {
  steam_list_downloads: (_, { agent }) => ({
    parameters: { downloads: agent.downloads.areAnnounced ? agent.downloads.running : [] },
  }),

  steam_cancel_download: ({ download_type, identifier }, { agent }) =>
    agent.downloads.cancel(download_type, identifier),
}
