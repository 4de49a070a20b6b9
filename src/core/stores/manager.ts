import { ref } from 'vue'
import { defineStore } from 'pinia'
import { askAgent } from '../asking/askAgent'
import { waitUntilReady } from '../connections/openConnection'
import type { DownloadProgress, DownloadRecord } from '../protocol/downloads'
import { identifyDownload, newDownload, takeProgress, type ActiveDownload } from '../downloads/activeDownload'

const RESYNC_MS = 8_000
const LIST_TIMEOUT_MS = 10_000

/** Page-wide choices that are no settings, and the Steam downloads of the current agent. */
export const useManagerStore = defineStore('torvex-velmora-manager', () => {
  /** Label of the agent whose screens are open. */
  const agent = ref<string>()
  /** By type, "-" and content id. */
  const activeDownloads = ref(new Map<string, ActiveDownload>())
  const debugModesStatus = ref(false)
  const resyncInterval = ref<ReturnType<typeof setInterval>>()
  /** In milliseconds since 1970. */
  const lastResyncTime = ref<number>()
  const resyncInProgress = ref(false)

  /** Counts the changes of agent: what was asked before the last one concerns nobody any more. */
  let stay = 0

  /** Done once the downloads of the agent are known, or can't be. */
  async function setAgent(label?: string | null) {
    if ((label || undefined) !== agent.value) {
      stay++
      activeDownloads.value.clear()
      stopDownloadResync()
      resyncInProgress.value = false
    }
    agent.value = label || undefined
    if (!agent.value) return

    const since = stay
    try {
      await seedSteamDownloads()
      if (since === stay) startDownloadResync()
    } catch (cause) {
      if (since === stay)
        console.warn('[DownloadTracking] Failed to seed Steam downloads:', (cause as Error).message)
    }
  }

  const hasActiveDownload = () => activeDownloads.value.size > 0
  const hasDownload = (key: string) => activeDownloads.value.has(key)
  const getDownload = (key: string) => activeDownloads.value.get(key) ?? false

  function addDownload(key: string, content: string, type: string) {
    activeDownloads.value.set(key, newDownload(type, content, Date.now()))
    console.log('[DownloadTracking] Added', key)
  }

  /** What isn't given stays as it is. */
  function updateDownload(
    key: string,
    state?: ActiveDownload['state'] | null,
    steamCacheServer?: string | null,
    progress?: DownloadProgress | null,
  ) {
    const download = activeDownloads.value.get(key)
    if (!download) return
    if (state) download.state = state
    if (steamCacheServer) download.steamCacheServer = steamCacheServer
    if (progress) takeProgress(download, progress, Date.now())
  }

  function removeDownload(key: string) {
    activeDownloads.value.delete(key)
    console.log('[DownloadTracking] Removed', key)
  }

  /** The agent's own list; nothing when it refuses or another agent was chosen meanwhile. */
  async function readDownloads(label: string) {
    const since = stay
    await waitUntilReady(label)
    if (since !== stay) return undefined
    const reply = await askAgent(label, 'steam_list_downloads', undefined, LIST_TIMEOUT_MS)
    if (since !== stay || reply.status !== 'ok') return undefined
    const downloads = reply.parameters?.downloads
    return Array.isArray(downloads) ? downloads : []
  }

  /** Answers the keys that the list names. */
  function takeDownloads(records: DownloadRecord[]) {
    const keys = new Set<string>()
    for (const record of records) {
      const known = record && identifyDownload(record)
      if (!known) continue
      keys.add(known.key)
      if (!hasDownload(known.key)) addDownload(known.key, known.content, known.type)
      const state = record.state === 'completed' ? 'completed' : 'downloading'
      updateDownload(known.key, state, record.steam_cache_server, record.progress)
    }
    return keys
  }

  async function seedSteamDownloads() {
    if (!agent.value) return
    const records = await readDownloads(agent.value)
    if (records) takeDownloads(records)
  }

  /** Drops the downloads that ended or were cancelled where this page didn't hear of it. */
  async function syncDownloadsWithSteam() {
    if (!agent.value || resyncInProgress.value) return
    const since = stay
    const askedAt = Date.now()
    resyncInProgress.value = true
    lastResyncTime.value = askedAt
    try {
      const records = await readDownloads(agent.value)
      if (since !== stay) return
      if (records) removeMissing(takeDownloads(records), askedAt)
      else console.warn('[DownloadResync] Failed to get steam downloads list')
    } catch (cause) {
      console.error('[DownloadResync] Sync failed:', (cause as Error).message)
    } finally {
      if (since === stay) resyncInProgress.value = false
    }
  }

  /** A download that began after the question can't be in the answer. */
  function removeMissing(listed: Set<string>, askedAt: number) {
    const missing = [...activeDownloads.value].filter(
      ([key, { startDate }]) => !listed.has(key) && startDate < askedAt,
    )
    for (const [key] of missing) {
      console.log('[DownloadResync] Download', key, 'disappeared from Steam, removing')
      removeDownload(key)
    }
    if (missing.length)
      console.log('[DownloadResync] Removed', missing.length, 'cancelled/disappeared downloads')
  }

  function startDownloadResync(intervalMs = RESYNC_MS) {
    stopDownloadResync()
    resyncInterval.value = setInterval(() => {
      if (hasActiveDownload()) void syncDownloadsWithSteam()
    }, intervalMs)
    console.log('[DownloadResync] Started resync with', intervalMs, 'ms')
  }

  function stopDownloadResync() {
    if (resyncInterval.value === undefined) return
    clearInterval(resyncInterval.value)
    resyncInterval.value = undefined
    console.log('[DownloadResync] Stopped resync')
  }

  return {
    agent,
    activeDownloads,
    debugModesStatus,
    resyncInterval,
    lastResyncTime,
    resyncInProgress,
    setAgent,
    getDebugModeStatus: () => debugModesStatus.value,
    setDebugModeStatus: (on: boolean) => (debugModesStatus.value = on),
    hasActiveDownload,
    hasDownload,
    getDownload,
    addDownload,
    updateDownload,
    removeDownload,
    seedSteamDownloads,
    syncDownloadsWithSteam,
    startDownloadResync,
    stopDownloadResync,
  }
})
