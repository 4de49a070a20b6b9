import { beforeAll, expect, it, vi } from 'vitest'
import { notificationService } from '../notifications/notificationService'
import type { Failure } from '../protocol/envelope'
import { loadTranslations } from '../texts/texts'
import { useLoad } from './useLoad'

type Reply = { status: 'ok'; rows?: unknown }

beforeAll(() => loadTranslations('en'))

it('keeps what is shown when reading it again fails, and says each reason once', async () => {
  const replies: (Reply | Failure)[] = []
  const { content, failure, load } = useLoad(
    async () => replies.shift()!,
    ({ rows }: Reply) => (rows as string[]).map(row => row.trim()),
  )
  const refused: Failure = { status: 'error', error: 'database-locked', details: '' }
  const toasts = () => notificationService.getNotifications().length

  replies.push(refused, { status: 'ok', rows: ['a '] })
  await load()
  expect([content.value, failure.value, toasts()]).toEqual([undefined, refused, 0])
  await load()
  expect([content.value, failure.value]).toEqual([['a'], undefined])

  replies.push(refused, refused, { status: 'ok', rows: 7 }, { status: 'ok', rows: [] }, refused)
  const counts = []
  while (replies.length) {
    await load()
    counts.push([content.value?.length, failure.value?.error, toasts()])
  }
  expect(counts).toEqual([
    [1, 'database-locked', 1],
    [1, 'database-locked', 1],
    [1, 'unreadable', 2],
    [0, undefined, 2],
    [0, 'database-locked', 3],
  ])
})

it('asks again for the first content until the agent answers', async () => {
  vi.useFakeTimers()
  const failureOf = (error: string): Failure => ({ status: 'error', error, details: '' })
  const replies: (Reply | Failure)[] = [failureOf('expired'), failureOf('unsent'), { status: 'ok', rows: 1 }]
  const { content, failure, load } = useLoad(
    async () => replies.shift()!,
    ({ rows }: Reply) => rows,
  )
  await load()
  expect(failure.value?.error).toBe('expired')
  await vi.advanceTimersByTimeAsync(10_000)
  expect([content.value, failure.value]).toEqual([1, undefined])
  vi.useRealTimers()
})

it('shows only the answer to the newest question', async () => {
  const answers: ((reply: Reply) => void)[] = []
  const { content, isLoading, load } = useLoad(
    (_page: number) => new Promise<Reply>(answer => answers.push(answer)),
    ({ rows }, page) => `${rows} of ${page}`,
  )
  const both = [load(1), load(2)]
  answers[1]!({ status: 'ok', rows: 'new' })
  answers[0]!({ status: 'ok', rows: 'old' })
  await Promise.all(both)
  expect([content.value, isLoading.value]).toEqual(['new of 2', false])
})
