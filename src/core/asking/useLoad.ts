import { ref, shallowRef } from 'vue'
import { notifyFailure } from '../notifications/notifyFailure'
import type { Failure } from '../protocol/envelope'
import { useLatest } from './useLatest'

const AGAIN_MS = 5_000

/**
 * Reads something from an agent, for `LoadState` to show. Only the newest question counts. Content stays when a later
 * `load` fails, and a toast says so: once, until the reason changes.
 *
 *     const { content: backups, failure, isLoading, load } = useLoad(
 *       () => askAgent(agent, 'query_backups', { server, count: 50 }),
 *       reply => reply.parameters?.backups ?? [],
 *     )
 *     void load()
 *
 * An answer of which `contentOf` makes nothing counts as failed. The first content is asked for again and again while the
 * agent is away or too slow.
 */
export function useLoad<Reply extends { status: 'ok' }, Content, Question extends unknown[]>(
  ask: (...question: Question) => Promise<Reply | Failure>,
  contentOf: (reply: Reply, ...question: Question) => Content | null | undefined,
) {
  const content = shallowRef<Content>()
  const failure = shallowRef<Failure>()
  const isLoading = ref(false)
  const begin = useLatest()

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
      return
    }
    const before = failure.value
    const now = reply.status === 'error' ? reply : unreadable
    failure.value = now
    const isNews = before?.error !== now.error || before.details !== now.details
    if (content.value !== undefined) {
      if (isNews) notifyFailure('errors.reload_failed', now)
    } else if (now.error === 'expired' || now.error === 'unsent') {
      setTimeout(() => isLatest() && load(...question), AGAIN_MS)
    }
  }

  return { content, failure, isLoading, load }
}

const unreadable: Failure = { status: 'error', error: 'unreadable', details: '' }

/** An answer can lack what its type promises. */
function read<Content>(contentOf: () => Content) {
  try {
    return contentOf()
  } catch (cause) {
    console.warn('[Answer]', cause)
    return undefined
  }
}
