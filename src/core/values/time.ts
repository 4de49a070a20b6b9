/** In milliseconds. A constant in seconds says so: `HOUR_S`. */
export const MINUTE = 60_000
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR

/** Ends early with `signal`. */
export const pause = (ms: number, signal?: AbortSignal) =>
  new Promise<void>(done => {
    const timer = setTimeout(done, ms)
    signal?.addEventListener('abort', () => (clearTimeout(timer), done()), { once: true })
  })
