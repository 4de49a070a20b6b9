/*
 * Checks the written dates per language, for invalid input and across time zones. Language and
 * zone outlive a test, so both are reset after each.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { formatClock, formatDay, formatMoment } from './dates'
import { currentLanguage } from './texts'

afterEach(() => {
  currentLanguage.value = 'en'
  vi.unstubAllEnvs()
})

it.each([
  ['en', 'Nov 12, 2026 00:05:09'],
  ['de', '12.11.2026 00:05:09'],
  ['fr', '12 nov. 2026 00:05:09'],
])('writes a date in %s, by 24 hours', (language, text) => {
  currentLanguage.value = language
  const moment = new Date(2026, 10, 12, 0, 5, 9)
  expect(formatMoment(moment)).toBe(text)
  // Cutting three characters drops the seconds, ":09".
  expect(`${formatDay(moment)} ${formatClock(moment.getTime(), 'minutes')}`).toBe(text.slice(0, -3))
})

it('shows what is no date as none', () => {
  // 2 ** 60 is a finite number but lies beyond the 8.64e15 ms a Date can hold.
  expect([formatDay(NaN), formatMoment(new Date('soon')), formatClock(2 ** 60)]).toEqual(['—', '—', '—'])
})

it('follows the computer to another time zone', () => {
  const moment = Date.UTC(2026, 6, 1, 12)
  const zones = ['Europe/Berlin', 'Africa/Lagos', 'Asia/Tokyo'] // in winter the first two are equally far from UTC
  // Noon UTC in July is 14:00 in Berlin and 13:00 in Lagos; a writer kept from Berlin would repeat
  // 14:00.
  const texts = zones.map(zone => {
    vi.stubEnv('TZ', zone)
    return formatMoment(moment, 'minutes')
  })
  expect(texts).toEqual(['Jul 1, 2026 14:00', 'Jul 1, 2026 13:00', 'Jul 1, 2026 21:00'])
})
