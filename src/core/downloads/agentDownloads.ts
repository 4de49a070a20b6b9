import { reactive } from 'vue'
import { askAgent } from '../asking/askAgent'
import { isPassing } from '../asking/useRepeats'
import { getConnection } from '../connections/registry'
import { wsBus } from '../connections/wsBus'
import type { AgentMessages } from '../protocol/actions'
import type { DownloadRecord } from '../protocol/downloads'
import type { Failure } from '../protocol/envelope'
import { identifyDownload, newDownload, takeProgress, type ActiveDownload } from './activeDownload'

/** What an agent downloads. Screens read it in place and follow every change. */
interface AgentDownloads {
  /** By type, "-" and content id, such as "mod_steam-1559212036". */
  readonly active: Map<string, ActiveDownload>
  /** The agent is being asked for its list. */
  isReading: boolean
  /** Why its list couldn't be read: then there may be more than is known. */
  failure?: Failure
}

/** How long a finished download stays in view. */
const FAREWELL_MS = 5_000

const known = new Map<string, AgentDownloads>()
const timers = new Map<string, ReturnType<typeof setTimeout>>()

export function downloadsOf(agent: string): AgentDownloads {
  const downloads = known.get(agent) ?? reactive<AgentDownloads>({ active: new Map(), isReading: false })
  known.set(agent, downloads)
  return downloads
}

const readings = new Map<string, Promise<boolean>>()

/** Takes over the agent's own list: pushes are missed while it isn't connected. False when it couldn't be read. */
export function readDownloads(agent: string): Promise<boolean> {
  const reading = readings.get(agent) ?? read(agent).finally(() => readings.delete(agent))
  readings.set(agent, reading)
  return reading
}

async function read(agent: string) {
  const downloads = downloadsOf(agent)
  const askedAt = Date.now()
  downloads.isReading = true
  const reply = await askAgent(agent, 'steam_list_downloads')
  downloads.isReading = false
  downloads.failure = reply.status === 'ok' ? undefined : reply

  if (reply.status === 'ok') {
    const records = reply.parameters?.downloads
    takeList(downloads, Array.isArray(records) ? records : [], askedAt)
  } else {
    console.warn('[DownloadResync] Failed to get steam downloads list:', reply.error)
  }
  readAgainLater(agent)
  return reply.status === 'ok'
}

function takeList({ active }: AgentDownloads, records: (DownloadRecord | null)[], askedAt: number) {
  const listed = new Set<string>()
  for (const record of records) {
    const name = record && identifyDownload(record)
    if (!name) continue
    listed.add(name.key)
    const download = track(active, name)
    download.state = record.state === 'completed' ? 'completed' : 'downloading'
    download.steamCacheServer = record.steam_cache_server || download.steamCacheServer
    if (record.progress) takeProgress(download, record.progress, Date.now())
  }
  for (const [key, { startDate }] of [...active]) {
    // A download that began after the question can't be in the answer.
    if (!listed.has(key) && startDate < askedAt) active.delete(key)
  }
}

/** Many downloads change often, so the agent is asked for its list more often. */
function readAgainLater(agent: string) {
  const { active, failure } = downloadsOf(agent)
  const isOpen = active.size > 0 || (failure && isPassing(failure))
  if (timers.has(agent) || !isOpen) return
  const readAgain = () => {
    timers.delete(agent)
    const connection = getConnection(agent)
    if (!connection) active.clear()
    else if (connection.isAuthenticated) void readDownloads(agent)
    else readAgainLater(agent)
  }
  timers.set(agent, setTimeout(readAgain, active.size >= 5 ? 5_000 : active.size >= 2 ? 6_000 : 8_000))
}

function track(
  active: AgentDownloads['active'],
  { key, type, content }: DownloadName,
  loadedBefore?: number,
): ActiveDownload {
  if (!active.has(key)) active.set(key, newDownload(type, content, Date.now(), loadedBefore))
  return active.get(key)!
}
type DownloadName = NonNullable<ReturnType<typeof identifyDownload>>

function takeMessage(agent: string, message: Partial<AgentMessages['download_status']>) {
  const name = identifyDownload(message)
  const { state, progress } = message.parameters ?? {}
  if (!name || !state) return
  const { active } = downloadsOf(agent)

  if (state === 'started') active.delete(name.key) // it begins anew
  if (state === 'started' || state === 'progress') {
    const download = track(active, name, state === 'started' ? 0 : undefined)
    download.state = 'downloading'
    download.steamCacheServer = message.steam_cache_server || download.steamCacheServer
    if (progress) takeProgress(download, progress, Date.now())
    readAgainLater(agent)
  } else if (state === 'completed' && active.has(name.key)) {
    const finished = active.get(name.key)!
    finished.state = 'completed'
    setTimeout(() => {
      if (active.get(name.key) === finished && finished.state === 'completed') active.delete(name.key)
    }, FAREWELL_MS)
  }
}

wsBus.on('data', ({ agent, data }) => {
  if (data.action === 'download_status') takeMessage(agent, data as Partial<AgentMessages['download_status']>)
})

/** The download goes once the agent has agreed; else its refusal is returned. */
export async function cancelDownload(agent: string, key: string): Promise<Failure | undefined> {
  const { active } = downloadsOf(agent)
  const download = active.get(key)
  if (!download) return undefined
  const reply = await askAgent(agent, 'steam_cancel_download', {
    download_type: download.type,
    identifier: download.content,
  })
  if (reply.status !== 'ok') return reply
  download.isCancelled = true
  if (active.get(key) === download) active.delete(key) // it may have begun anew
  return undefined
}
