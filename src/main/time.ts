/** In milliseconds. */
export const SECOND = 1_000
export const MINUTE = 60 * SECOND
export const HOUR = 60 * MINUTE

/** Waits for a task, but no longer than this; the task itself goes on. */
export async function waitAtMost(timeoutMs: number, task: Promise<unknown>) {
  let timer: NodeJS.Timeout | undefined
  const limit = new Promise(resolve => (timer = setTimeout(resolve, timeoutMs)))
  await Promise.race([task, limit]).finally(() => clearTimeout(timer))
}
