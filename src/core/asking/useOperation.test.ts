import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { notificationService } from '../notifications/notificationService'
import type { Failure } from '../protocol/envelope'
import { loadTranslations } from '../texts/texts'
import { useOperation } from './useOperation'

beforeAll(() => loadTranslations('en'))
beforeEach(() => notificationService.clear())
const toasts = () => notificationService.getNotifications().map(({ text }) => text)

function begin(yes = true) {
  let end: (reply: { status: 'ok' } | Failure) => void = () => {}
  let fail = (_: Error) => {}
  const request = vi.fn((_rule: string) => {
    return new Promise<{ status: 'ok' } | Failure>((resolve, reject) => ([end, fail] = [resolve, reject]))
  })
  const [reread, then] = [vi.fn(), vi.fn()]
  const operation = useOperation({
    question: async () => yes,
    request,
    done: 'status.success',
    failed: 'SettingsFirewall.errors.delete',
    reread,
    then,
  })
  return {
    operation,
    request,
    reread,
    then,
    outcome: operation.run('rule 1'),
    end: () => end,
    fail: () => fail,
  }
}

it('holds its controls from the question to the answer and tells one outcome', async () => {
  const { operation, request, reread, then, outcome, end } = begin()
  expect([operation.isBusy, operation.subject]).toEqual([true, 'rule 1'])
  expect(await operation.run('rule 2')).toBe(false) // the second press
  await vi.waitFor(() => expect(request).toHaveBeenCalledOnce())
  expect(toasts()).toEqual([])
  end()({ status: 'ok' })
  expect(await outcome).toBe(true)
  expect([operation.isBusy, operation.subject]).toEqual([false, undefined])
  expect(then).toHaveBeenCalledExactlyOnceWith({ status: 'ok' }, 'rule 1')
  expect(reread).toHaveBeenCalledOnce()
  expect(toasts()).toEqual(['Success'])
})

it('calls nothing failed that the agent may have done, and looks what it has', async () => {
  const { request, reread, then, outcome, end } = begin()
  await vi.waitFor(() => expect(request).toHaveBeenCalled())
  end()({ status: 'error', error: 'expired', details: '', mayBeDone: true })
  expect(await outcome).toBe(false)
  expect([reread, then].map(({ mock }) => mock.calls.length)).toEqual([1, 0])
  const text = 'The agent did not answer in time. It may have done it all the same.'
  expect(notificationService.getNotifications()).toMatchObject([{ type: 'warning', text }])
})

it('does nothing without a yes', async () => {
  const { operation, request, outcome } = begin(false)
  expect([await outcome, operation.isBusy, request.mock.calls]).toEqual([false, false, []])
})

it('is over after a refusal and after a fault', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const refused = begin()
  await vi.waitFor(() => expect(refused.request).toHaveBeenCalled())
  refused.end()({ status: 'error', error: 'rule-in-use', details: '' })
  expect([await refused.outcome, refused.operation.isBusy]).toEqual([false, false])

  const faulty = begin()
  await vi.waitFor(() => expect(faulty.request).toHaveBeenCalled())
  faulty.fail()(new Error('Disk full'))
  expect([await faulty.outcome, faulty.operation.isBusy]).toEqual([false, false])
  expect(toasts()).toEqual(['Failed to delete firewall rule: [rule-in-use]', 'Disk full'])
  expect([refused.then, refused.reread].map(({ mock }) => mock.calls.length)).toEqual([0, 0])
})
