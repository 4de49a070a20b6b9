import { ref, shallowRef } from 'vue'
import { notifyFailure } from '../notifications/notifyFailure'
import type { Failure } from '../protocol/envelope'
import { useLatest } from './useLatest'

const AGAIN_MS = 5_000
const LONGEST_PAUSE_MS = 60_000

/**
 * Reads something from an agent, for `LoadState` to show. Only the newest question counts. Content stays when a later
 * `load` fails, and a toast says so: once, until the reason changes. While the agent is away or too slow, the question is
 * repeated by itself; what is typed or ticked on the screen must outlive every answer.
 *
 *     const { content: backups, failure, isLoading, load } = useLoad(
 *       () => askAgent(agent, 'query_backups', { server, count: 50 }),
 *       reply => reply.parameters?.backups ?? [],
 *     )
 *     void load()
 *
 * An answer of which `contentOf` makes nothing counts as failed.
 */
export function useLoad<Reply extends { status: 'ok' }, Content, Question extends unknown[]>(
  ask: (...question: Question) => Promise<Reply | Failure>,
  contentOf: (reply: Reply, ...question: Question) => Content | null | undefined,
) {
  const content = shallowRef<Content>()
  const failure = shallowRef<Failure>()
  const isLoading = ref(false)
  const begin = useLatest()
  let pauseMs = AGAIN_MS

  async function load(...question: Question) {
    const isLatest = begin()
    isLoading.value = true
    const reply = await ask(...question)
    if (!isLatest()) return
    isLoading.value = false

    const found = reply.status === 'ok' ? read(() => contentOf(reply, ...question)) : undefined
    if (found !== undefined && found !== null) {
      content.value = found
      failure.value = undefined
      pauseMs = AGAIN_MS
      return
    }
    const before = failure.value
    // Some commands change something, but not those that are sent to read.
    const now = reply.status === 'error' ? { ...reply, mayBeDone: undefined } : unreadable
    failure.value = now
    const isNews = !before || (isPassing(before) ? !isPassing(now) : !isSame(before, now))
    if (content.value !== undefined && isNews) notifyFailure('errors.reload_failed', now)
    if (!isPassing(now)) return
    setTimeout(() => isLatest() && load(...question), now.error === 'expired' ? pauseMs : AGAIN_MS)
    if (now.error === 'expired') pauseMs = Math.min(2 * pauseMs, LONGEST_PAUSE_MS)
  }

  return { content, failure, isLoading, load }
}

/** What `useLoad` returns, for the props of components that share it. */
export type Loaded<Content> = ReturnType<typeof useLoad<{ status: 'ok' }, Content, []>>

const unreadable: Failure = { status: 'error', error: 'unreadable', details: '' }

/** The agent is away, or too slow. */
const isPassing = ({ error }: Failure) => error === 'expired' || error === 'unsent'

const isSame = (one: Failure, other: Failure) => one.error === other.error && one.details === other.details

/** An answer can lack what its type promises. */
function read<Content>(contentOf: () => Content) {
  try {
    return contentOf()
  } catch (cause) {
    console.warn('[Answer]', cause)
    return undefined
  }
}
