import type { Job, Outcome, Readers } from './readers'

/** Runs a reader beside the page, which goes on answering meanwhile. Rejects when the file can't be read. */
export function readInBackground<Name extends keyof Readers>(
  reader: Name,
  ...parameters: Parameters<Readers[Name]>
): Promise<ReturnType<Readers[Name]>> {
  const worker = new Worker(new URL('./background.worker.ts', import.meta.url), { type: 'module' })
  return new Promise<ReturnType<Readers[Name]>>((resolve, reject) => {
    worker.addEventListener('message', ({ data }: MessageEvent<Outcome>) =>
      'error' in data ? reject(new Error(data.error)) : resolve(data.result as ReturnType<Readers[Name]>),
    )
    worker.addEventListener('error', ({ message }) => reject(new Error(message)))
    worker.postMessage({ reader, parameters } satisfies Job)
  }).finally(() => worker.terminate())
}
