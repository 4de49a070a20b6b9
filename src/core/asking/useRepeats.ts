import { getCurrentScope, onScopeDispose } from 'vue'
import type { Failure } from '../protocol/envelope'

const AGAIN_MS = 5_000
const LONGEST_PAUSE_MS = 60_000

/**
 * Repeats a question to an agent that was away or too slow, until it answers. `useLoad` does so by itself; this is for
 * what reads in a way of its own:
 *
 *     const reply = await askAgent(…)
 *     const isNews = repeats.noteReply(reply, load)
 */
export function useRepeats() {
  let before: Failure | undefined
  let pauseMs = AGAIN_MS
  let timer: ReturnType<typeof setTimeout> | undefined
  /** For a new question, which takes the place of the one before. */
  const stop = () => clearTimeout(timer)
  let isOver = false
  if (getCurrentScope()) onScopeDispose(() => ((isOver = true), stop()))

  /** Has the question repeated if need be. True for a failure of which the operator hasn't heard yet. */
  function noteReply(reply: { status: string } | Failure, again: () => unknown): boolean {
    stop()
    const last = before
    before = 'error' in reply ? reply : undefined
    if (!before) {
      pauseMs = AGAIN_MS
      return false
    }
    if (isPassing(before) && !isOver) {
      const isSlow = before.error === 'expired'
      timer = setTimeout(again, isSlow ? pauseMs : AGAIN_MS)
      if (isSlow) pauseMs = Math.min(2 * pauseMs, LONGEST_PAUSE_MS)
    }
    return !last || (isPassing(last) ? !isPassing(before) : !isSame(last, before))
  }

  return { stop, noteReply }
}

/** The agent is away, or too slow. */
export const isPassing = ({ error }: Failure) => error === 'expired' || error === 'unsent'

const isSame = (one: Failure, other: Failure) => one.error === other.error && one.details === other.details
