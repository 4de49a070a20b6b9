import type { ApplicationInstance } from '@/core/protocol/applications'
import { awakeMs, pause } from '@/core/values/time'

/** An agent may take a new instance away again, so it has to stay for a while. */
const STABLE_MS = 8_000
const WINDOW_MS = 120_000
const POLL_MS = 3_000

/** Waits until a new instance has proved to stay. `read` answers nothing when the agent didn't answer. */
export async function verifyInstall(
  id: string,
  read: () => Promise<readonly ApplicationInstance[] | undefined>,
): Promise<'verified' | 'vanished' | 'timeout'> {
  const deadline = awakeMs() + WINDOW_MS
  let seenAt: number | undefined
  for (;;) {
    const isLast = awakeMs() >= deadline
    const isThere = (await read())?.some(instance => instance.id === id)
    if (isThere) {
      seenAt ??= awakeMs()
      if (isLast || awakeMs() - seenAt >= STABLE_MS) return 'verified'
    } else if (isThere === false && seenAt !== undefined) return 'vanished'
    if (isLast) return 'timeout'
    await pause(POLL_MS)
  }
}
