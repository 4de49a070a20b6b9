export const SECOND = 1_000
export const MINUTE = 60 * SECOND

/**
 * Asks an outside service for JSON. Rejects on any status but 200 and when the time is up, with one line that
 * says why: being offline is nothing unusual.
 */
export async function fetchJson(url: string, timeoutMs: number, headers?: Record<string, string>) {
  try {
    const response = await fetch(url, { headers, signal: AbortSignal.timeout(timeoutMs) })
    if (response.status === 200) return (await response.json()) as unknown
    await response.body?.cancel()
    throw new Error(`it answered with status ${response.status}`)
  } catch (cause) {
    const { message, cause: reason } = cause as Error
    throw new Error(`${new URL(url).host}: ${reason instanceof Error ? reason.message : message}`, { cause })
  }
}

/** Waits for a task, but no longer than this; the task itself goes on. */
export async function waitAtMost(timeoutMs: number, task: Promise<unknown>) {
  let timer: NodeJS.Timeout | undefined
  const limit = new Promise(resolve => (timer = setTimeout(resolve, timeoutMs)))
  await Promise.race([task, limit]).finally(() => clearTimeout(timer))
}
