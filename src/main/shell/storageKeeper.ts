type Changes = Record<string, string | null>

/**
 * Has the host keep what changes in the page's local storage. Runs in the page as text, so it can use nothing from
 * outside of itself. `read` gives what the storage holds now, `send` rejects when the host couldn't write.
 */
export function createStorageKeeper(
  read: (key: string) => string | null,
  send: (changes: Changes) => Promise<unknown>,
) {
  // A virus scanner or a backup may hold the file for longer than the host waits.
  const RETRY_MS = 5_000
  const RETRIES = 6

  const underWay = new Set<Promise<void>>()
  const notStored = new Set<string>()
  let retry: ReturnType<typeof setTimeout> | undefined

  /** Never rejects: what couldn't be written goes along with the next change, and is tried again some times. */
  function keep(changed: string[] = [], retriesLeft = RETRIES): Promise<void> {
    clearTimeout(retry)
    const keys = [...new Set([...changed, ...notStored])]
    const changes = Object.fromEntries(keys.map(key => [key, read(key)]))
    const kept = send(changes).then(
      () => keys.forEach(key => notStored.delete(key)),
      () => {
        keys.forEach(key => notStored.add(key))
        clearTimeout(retry)
        if (retriesLeft) retry = setTimeout(keep, RETRY_MS, [], retriesLeft - 1)
      },
    )
    underWay.add(kept)
    return kept.finally(() => underWay.delete(kept))
  }

  return {
    keep,
    /** Resolves once every change is kept, and rejects when one can't be. */
    async whenStored() {
      await Promise.all(underWay)
      if (notStored.size) await keep()
      if (notStored.size) throw new Error('The changes could not be written to the disk')
    },
  }
}
