import { onScopeDispose } from 'vue'
import type { Job, Outcome, Readers } from './readers'

/**
 * Runs readers beside the page, which goes on answering meanwhile. What a reader does for a component that has gone, or that
 * reads anew, ends at once, and its answer never comes. Rejects when the file can't be read.
 */
export function useBackgroundReader() {
  let worker: Worker | undefined
  let hasGone = false
  onScopeDispose(() => {
    hasGone = true
    worker?.terminate()
  })

  return function readInBackground<Name extends keyof Readers>(
    reader: Name,
    ...parameters: Parameters<Readers[Name]>
  ): Promise<ReturnType<Readers[Name]>> {
    if (hasGone) return new Promise(() => {}) // its file came too late
    worker?.terminate()
    const own = new Worker(new URL('./background.worker.ts', import.meta.url), { type: 'module' })
    worker = own
    return new Promise<ReturnType<Readers[Name]>>((resolve, reject) => {
      own.addEventListener('message', ({ data }: MessageEvent<Outcome>) =>
        'error' in data ? reject(new Error(data.error)) : resolve(data.result as ReturnType<Readers[Name]>),
      )
      own.addEventListener('error', ({ message }) => reject(new Error(message)))
      own.postMessage({ reader, parameters } satisfies Job)
    }).finally(() => own.terminate())
  }
}

export type ReadInBackground = ReturnType<typeof useBackgroundReader>
