import { expect, it, vi } from 'vitest'
import { notificationService } from '../notifications/notificationService'
import { useBusy } from './useBusy'

it('a control is busy until its act ends, also by a fault', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const { busy, run } = useBusy()
  let fail = (_: Error) => {}
  const first = run('saving', () => new Promise((_, reject) => (fail = reject)))
  const second = vi.fn()
  await run('deleting', second)
  expect(busy.value).toBe('saving')
  expect(second).not.toHaveBeenCalled()

  fail(new Error('Disk full'))
  await first
  expect(busy.value).toBeUndefined()
  expect(notificationService.getNotifications().map(({ text }) => text)).toEqual(['Disk full'])
})
