import { watch } from 'vue'

/** Waits for what screens follow. True once the condition holds, false when the time is up or nobody waits any more. */
export function until(condition: () => unknown, signal?: AbortSignal, limitMs?: number): Promise<boolean> {
  return new Promise(resolve => {
    const end = (holds: boolean) => {
      stop()
      clearTimeout(timer)
      signal?.removeEventListener('abort', give)
      resolve(holds)
    }
    const give = () => end(false)
    const timer = limitMs === undefined ? undefined : setTimeout(give, limitMs)
    const stop = watch(
      () => Boolean(condition()),
      holds => holds && end(true),
      { flush: 'sync' },
    )
    signal?.addEventListener('abort', give)
    if (condition()) end(true)
    else if (signal?.aborted) end(false)
  })
}
