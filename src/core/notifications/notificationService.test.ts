/*
 * Fake timers show how a repeated message is joined with the one on display and how long it then
 * stays.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { NotificationService } from './notificationService'

afterEach(() => vi.useRealTimers())

it('shows a message once that is told again, for as long as either was to show', () => {
  vi.useFakeTimers()
  const service = new NotificationService()
  const shown = () => service.getNotifications().map(({ about, text }) => `${about}: ${text}`)
  const stopped = { type: 'success', text: 'Server stopped' }
  const failed = { type: 'error', text: 'Backup failed', about: 'Rust 1' }

  service.notify({ ...failed, duration: 0 })
  service.notify({ ...stopped, about: 'Rust 1' })
  vi.advanceTimersByTime(3_000)
  service.notify({ ...stopped, about: 'Rust 2' })
  // Told again at 3 s, it keeps its place in the list but stays until 7 s.
  service.notify({ ...stopped, about: 'Rust 1' })
  // The first telling had duration 0, which never runs out, so this one must not shorten it.
  service.notify(failed)
  expect(shown()).toEqual(['Rust 2: Server stopped', 'Rust 1: Server stopped', 'Rust 1: Backup failed'])
  vi.advanceTimersByTime(3_999)
  expect(shown()).toHaveLength(3)
  vi.advanceTimersByTime(1)
  expect(shown()).toEqual(['Rust 1: Backup failed'])
})
