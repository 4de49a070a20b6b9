import { watch } from 'vue'
import { awakeMs } from '../values/time'

/**
 * Waits for what screens follow. True once the condition holds, false when the time is up or nobody waits any more. While
 * the machine sleeps, the time stands still.
 */
export function until(condition: () => unknown, signal?: AbortSignal, limitMs?: number): Promise<boolean> {
  return new Promise(resolve => {
    const end = (holds: boolean) => {
      stop()
      clearTimeout(timer)
      signal?.removeEventListener('abort', give)
      resolve(holds)
    }
    const give = () => end(false)
    const deadline = limitMs === undefined ? Infinity : awakeMs() + limitMs
    const look = () => {
      const leftMs = deadline - awakeMs()
      if (leftMs > 0) timer = setTimeout(look, leftMs)
      else give()
    }
    let timer = limitMs === undefined ? undefined : setTimeout(look, limitMs)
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
