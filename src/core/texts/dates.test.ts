import { afterEach, expect, it } from 'vitest'
import { formatClock, formatDay, formatMoment } from './dates'
import { currentLanguage } from './texts'

afterEach(() => (currentLanguage.value = 'en'))

it.each([
  ['en', 'Nov 12, 2026 00:05:09'],
  ['de', '12.11.2026 00:05:09'],
  ['fr', '12 nov. 2026 00:05:09'],
])('writes a date in %s, by 24 hours', (language, text) => {
  currentLanguage.value = language
  const moment = new Date(2026, 10, 12, 0, 5, 9)
  expect(formatMoment(moment)).toBe(text)
  expect(`${formatDay(moment)} ${formatClock(moment.getTime(), 'minutes')}`).toBe(text.slice(0, -3))
})

it('shows what is no date as none', () => {
  expect([formatDay(NaN), formatMoment(new Date('soon'))]).toEqual(['—', '—'])
})
