import { nextTick, type Ref } from 'vue'
import type { AgentMessages } from '@/core/protocol/actions'
import { identifyDownload } from '@/core/downloads/activeDownload'
import { useManagerStore } from '@/core/stores/manager'
import { useAgentMessages } from '@/core/asking/useAgentMessages'

/** How long a finished download stays in view. */
const FAREWELL_MS = 5_000

/** Keeps the tracked downloads up to what the agent tells of them. */
export function useDownloadMessages(
  agent: Ref<string | undefined>,
  { titleStarted, allDone }: { titleStarted: () => void; allDone: () => void },
) {
  const manager = useManagerStore()

  function take({
    type,
    id,
    title,
    steam_cache_server,
    parameters = {},
  }: Partial<AgentMessages['download_status']>) {
    const known = identifyDownload({ type, id, title })
    if (!known) return
    const { key, content } = known

    if (parameters.state === 'started') {
      manager.addDownload(key, content, known.type)
      manager.updateDownload(key, 'downloading', steam_cache_server)
      if (known.type === 'title') void nextTick(titleStarted)
    } else if (parameters.state === 'progress') {
      if (!manager.hasDownload(key)) manager.addDownload(key, content, known.type)
      manager.updateDownload(key, 'downloading', steam_cache_server, parameters.progress)
    } else if (parameters.state === 'completed' && manager.hasDownload(key)) {
      manager.updateDownload(key, 'completed')
      removeLater(key)
    }
  }

  /** A download that has begun again meanwhile under the same key stays. */
  function removeLater(key: string) {
    const finished = manager.activeDownloads.get(key)
    setTimeout(() => {
      if (manager.activeDownloads.get(key) !== finished || finished?.state !== 'completed') return
      manager.removeDownload(key)
      if (!manager.hasActiveDownload()) allDone()
    }, FAREWELL_MS)
  }

  useAgentMessages(agent, 'download_status', take)
}
