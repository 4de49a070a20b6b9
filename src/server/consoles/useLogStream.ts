import { computed, effectScope, reactive, shallowRef, watch, type Ref } from 'vue'
import type { ServerRecord } from '@/core/protocol/servers'
import { usePolling } from '@/core/asking/usePolling'
import { askFileContents } from '@/core/servers/fileFacts'
import { GrowingFile } from './growingFile'
import type { LogFinder, LogSource } from './logFiles'

const STDOUT_EVERY_MS = 2_000

/** What every console that reads a log file is told. */
export interface LogStreamProps {
  /** The agent's label. */
  agent: string
  /** The server's id. */
  server: string
  serverData: ServerRecord
  /** It stands in one panel with the live console, and has no frame of its own. */
  embedded?: boolean
  /** It is the console that shows. Where the live one does, it is hidden, not removed. */
  active?: boolean
}

export type LogStream = ReturnType<typeof useLogStream>

/** Reads a growing file of the server, from the operator's start to their stop, while the server runs. */
export function useLogStream(
  props: LogStreamProps,
  finder: LogFinder,
  { everyMs, source }: { everyMs: number; source?: Readonly<Ref<LogSource>> },
) {
  const lines = shallowRef<readonly string[]>([])
  const isStreaming = shallowRef(false)
  /** The last streaming ended because the log takes longer to arrive than the connection waits for anything. */
  const isLogTooLong = shallowRef(false)
  const checkedAt = shallowRef(Date.now())
  const isRunning = computed(() => props.serverData.state === 'server.running')
  const wasRunning = shallowRef(isRunning.value)
  let shownFile = new GrowingFile()

  async function look(gone: AbortSignal): Promise<void> {
    if (finder.isResting?.()) return
    if (!finder.file.value) await finder.find()
    const filepath = finder.file.value
    if (gone.aborted) return
    if (filepath) {
      const reply = await askFileContents(props.agent, props.server, filepath)
      const isOver = gone.aborted || finder.file.value !== filepath
      if (isOver || (reply.status === 'error' && reply.error === 'unsent')) return
      if (reply.status === 'error' && reply.error === 'too_long') {
        isStreaming.value = false
        isLogTooLong.value = true
        return
      }
      const contents = reply.status === 'ok' ? reply.parameters?.contents : undefined
      const before = lines.value
      if (contents !== undefined) lines.value = shownFile.continue(before, contents)
      // After a restart it may be the last run's: the new one comes a little later.
      if (lines.value === before && !shownFile.hasGrown) await finder.findNewer?.()
      if (gone.aborted) return
      if (finder.file.value !== filepath) return look(gone)
    }
    checkedAt.value = Date.now()
  }

  function clear() {
    lines.value = []
    shownFile = new GrowingFile()
  }

  function startAnew() {
    clear()
    isLogTooLong.value = false
    finder.forget()
  }

  // A log that is read while the server is down would be the last run's, and stay in view during the next one.
  watch(isRunning, runs => (runs ? (wasRunning.value = true) : startAnew()))
  // A restart isn't seen while the agent is away.
  watch(
    () => props.serverData.runtime_since,
    () => (shownFile.hasGrown = false),
  )
  watch(() => source?.value, startAnew)
  watch(finder.file, file => file && clear(), { flush: 'sync' })

  watch([isStreaming, isRunning, () => source?.value], ([streams, runs, from], _before, onCleanup) => {
    if (!streams || !runs) return
    isLogTooLong.value = false
    const polling = effectScope(true)
    polling.run(() => usePolling(look, from === 'stdout' ? STDOUT_EVERY_MS : everyMs))
    onCleanup(() => polling.stop())
  })

  return reactive({
    lines,
    file: finder.file,
    isStreaming,
    isLogTooLong,
    isRunning,
    /** It has run since the console was made: then there is something to wait for while it is down. */
    wasRunning,
    checkedAt,
  })
}
