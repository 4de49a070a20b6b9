/*
 * Checks the handler's rate limit per category and its severity rules, with a frozen clock,
 * stubbed globals and a real notification service.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ExceptionHandler } from './ExceptionHandler'
import { NotificationService } from '@/core/notifications/notificationService'

let handler: ExceptionHandler
let notifications: NotificationService

beforeEach(() => {
  // Ten seconds into a minute, so a flood reported at once stays within one window.
  vi.useFakeTimers({ now: Date.parse('2026-03-03T07:00:10Z') })
  vi.stubGlobal('addEventListener', vi.fn())
  vi.stubGlobal('location', { href: 'http://velmora.localhost/' })
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(console, 'log').mockReturnValue()
  handler = new ExceptionHandler()
  // An own property hides the method of the class, so the result doesn't depend on the build mode.
  handler.isDevelopmentMode = () => false
  notifications = new NotificationService()
  handler.initialize(notifications)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('drops the flood of one category, lets the others pass and starts anew with the next minute', () => {
  for (let i = 0; i < 12; i++) handler.reportError(new Error('lost'), 'promise')
  handler.reportError(new Error('lost'), 'script')
  // Ten of the twelve promise errors are kept, plus the one script error.
  expect(handler.getLogEntries()).toHaveLength(11)

  vi.setSystemTime(Date.parse('2026-03-03T07:01:00Z'))
  handler.reportError(new Error('lost'), 'promise')
  expect(handler.getLogEntries()).toHaveLength(12)
})

// The first three messages all contain "Error", so these rows also fix the order of the rules.
it.each([
  ['Network Error', 'critical', 1],
  ['TypeError: x is undefined', 'high', 0],
  ['Error while reading', 'medium', 0],
  ['x is not a function', 'low', 0],
])('an error that says "%s" is %s', (message, severity, shown) => {
  handler.reportError(new Error(message))
  expect(handler.getLogEntries()[0]).toMatchObject({ message, severity, category: 'api' })
  expect(notifications.getNotifications()).toHaveLength(shown)
})
