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
    throw explainFailure(url, cause as Error)
  }
}

/** Says in one line why a service could not be asked. What `fetch` throws tells it only in its cause. */
export function explainFailure(url: string | URL, cause: Error) {
  const { host } = new URL(url)
  const { code, message } = (cause.cause ?? cause) as NodeJS.ErrnoException
  const isUnknown = code === 'ENOTFOUND' || code === 'EAI_AGAIN'
  return new Error(isUnknown ? `${host} can't be found` : `${host}: ${message}`, { cause })
}
