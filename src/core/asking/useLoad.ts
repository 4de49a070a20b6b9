import { ref, shallowRef } from 'vue'
import { notifyFailure } from '../notifications/notifyFailure'
import type { Failure } from '../protocol/envelope'
import { unreadable } from './noAnswer'
import { useLatest } from './useLatest'
import { useRepeats } from './useRepeats'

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
  const repeats = useRepeats()

  async function load(...question: Question) {
    const isLatest = begin()
    repeats.stop()
    isLoading.value = true
    const reply = await ask(...question)
    if (!isLatest()) return
    isLoading.value = false

    const found = reply.status === 'ok' ? read(() => contentOf(reply, ...question)) : undefined
    // The page would draw a number in place of a list as so many lines, and halt.
    const isRead = found !== undefined && found !== null && typeof found !== 'number'
    // Some commands change something, but not those that are sent to read.
    const now = reply.status === 'error' ? { ...reply, mayBeDone: undefined } : unreadable
    const isNews = repeats.noteReply(isRead ? { status: 'ok' } : now, () => load(...question))
    failure.value = isRead ? undefined : now
    if (isRead) content.value = found
    else if (isNews && content.value !== undefined) notifyFailure('errors.reload_failed', now)
  }

  /** For what is closed before the answer has come, and needn't go on asking. */
  function stop() {
    begin()
    repeats.stop()
    isLoading.value = false
  }

  return { content, failure, isLoading, load, stop }
}

/** What `useLoad` returns, for the props of components that share it. */
export type Loaded<Content> = ReturnType<typeof useLoad<{ status: 'ok' }, Content, []>>

/** An answer can lack what its type promises. */
function read<Content>(contentOf: () => Content) {
  try {
    return contentOf()
  } catch (cause) {
    console.warn('[Answer]', cause)
    return undefined
  }
}
