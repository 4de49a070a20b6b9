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
  const before = notificationService.nextId
  const toasts = () => notificationService.nextId - before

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

it('shows no number in place of a list', async () => {
  const { content, failure, load } = useLoad(
    async (): Promise<Reply> => ({ status: 'ok', rows: 1e9 }),
    ({ rows }) => rows,
  )
  await load()
  expect([content.value, failure.value?.error]).toEqual([undefined, 'unreadable'])
})

it('asks again until an agent that is away or too slow answers, and says so once', async () => {
  vi.useFakeTimers()
  notificationService.clear()
  let reply: Reply | Failure = { status: 'error', error: 'expired', details: '' }
  const ask = vi.fn(async (_page: number) => reply)
  const { content, failure, load } = useLoad(ask, ({ rows }: Reply) => rows)
  await load(1)
  await vi.advanceTimersByTimeAsync(5_000)
  expect([ask.mock.calls, failure.value?.error]).toEqual([[[1], [1]], 'expired'])
  reply = { status: 'ok', rows: 'first' }
  await vi.advanceTimersByTimeAsync(10_000)
  expect([content.value, failure.value]).toEqual(['first', undefined])

  reply = { status: 'error', error: 'expired', details: '' }
  await load(2)
  expect(notificationService.getNotifications()).toHaveLength(1)
  ask.mockClear()
  await vi.advanceTimersByTimeAsync(195_000) // after 5, 10, 20, 40, 60 and 60 seconds
  expect(ask).toHaveBeenCalledTimes(6)
  reply = { status: 'error', error: 'unsent', details: '' }
  await vi.advanceTimersByTimeAsync(65_000)
  expect(notificationService.getNotifications()).toEqual([]) // the first one has gone since
  reply = { status: 'ok', rows: 'second' }
  await vi.advanceTimersByTimeAsync(5_000)
  expect([content.value, failure.value]).toEqual(['second', undefined])
  vi.useRealTimers()
})

it('shows only the answer to the newest question', async () => {
  const answers: ((reply: Reply) => void)[] = []
  const { content, isLoading, load, stop } = useLoad(
    (_page: number) => new Promise<Reply>(answer => answers.push(answer)),
    ({ rows }, page) => `${rows} of ${page}`,
  )
  const both = [load(1), load(2)]
  answers[1]!({ status: 'ok', rows: 'new' })
  answers[0]!({ status: 'ok', rows: 'old' })
  await Promise.all(both)
  expect([content.value, isLoading.value]).toEqual(['new of 2', false])

  const dropped = load(3)
  stop()
  expect(isLoading.value).toBe(false)
  answers[2]!({ status: 'ok', rows: 'late' })
  await dropped
  expect(content.value).toBe('new of 2')
})
