import { onScopeDispose } from 'vue'

/**
 * Runs `task` now and then every `everyMs` until the component goes; never twice at a time. The task learns through
 * `gone` that its answer has come too late.
 */
export function usePolling(task: (gone: AbortSignal) => unknown, everyMs: number) {
  const life = new AbortController()
  let isRunning = false

  async function tick() {
    if (isRunning) return
    isRunning = true
    try {
      await task(life.signal)
    } catch (cause) {
      console.warn('[Polling]', cause)
    }
    isRunning = false
  }

  const timer = setInterval(tick, everyMs)
  onScopeDispose(() => {
    clearInterval(timer)
    life.abort()
  })
  void tick()
}
