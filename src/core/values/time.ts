/** In milliseconds. A constant in seconds says so: `HOUR_S`. */
export const MINUTE = 60_000
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR

/** A timer of a page in the background comes up to a minute late. One that comes later has slept with the machine. */
export const OVERSLEPT_MS = 65_000

const COUNT_MS = 5_000

let countedMs = 0
let countedAt = 0
let nextCount: ReturnType<typeof setTimeout> | undefined

/**
 * A clock for limits, which starts anywhere: it stands still while the machine sleeps, so that work keeps its time. It
 * counts by itself. A page in the background may do so only once a minute, so what is longer was a sleep.
 */
export function awakeMs(): number {
  const now = Date.now()
  countedMs += Math.min(Math.max(now - countedAt, 0), MINUTE)
  countedAt = now
  clearTimeout(nextCount)
  nextCount = setTimeout(awakeMs, COUNT_MS)
  return countedMs
}

/** Ends early with `signal`. */
export const pause = (ms: number, signal?: AbortSignal) =>
  new Promise<void>(done => {
    const timer = setTimeout(done, ms)
    signal?.addEventListener('abort', () => (clearTimeout(timer), done()), { once: true })
  })
