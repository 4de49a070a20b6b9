import { expect, it } from 'vitest'
import {
  buildSchedule,
  formatLocalDateTime,
  newSchedule,
  normalizeOneTimeSchedule,
  parseScheduleString,
  type ScheduleFormState,
} from './schedules'

it.each<[Partial<ScheduleFormState>, string]>([
  [{}, '0 0 4 * * *'],
  [{ cronTime: { hour: 30, minute: 75 } }, '0 59 23 * * *'],
  [{ cronPreset: 'weekly', cronDaysOfWeek: [6, 0], cronTime: { hour: 23, minute: 30 } }, '0 30 23 * * 0,6'],
  [{ cronPreset: 'weekly', cronDaysOfWeek: [] }, '0 0 4 * * 1'],
  [{ cronPreset: 'monthly', cronDayOfMonth: 40 }, '0 0 4 31 * *'],
  [{ cronPreset: 'custom', cronCustom: ' 0 0 4 * * MON ' }, '0 0 4 * * MON'],
  [{ isRecurring: false, oneTimeSchedule: '2026-01-05T04:00' }, '2026-01-05T04:00'],
])('%j writes "%s"', (state, schedule) => {
  expect(buildSchedule({ ...newSchedule(), isRecurring: true, ...state })).toBe(schedule)
})

it.each([
  ['0 0 4 * * *', 'daily'],
  ['0  30 22 * *  1,5', 'weekly'],
  ['0 5 3 15 * *', 'monthly'],
  ['30 0 4 * * *', 'custom'],
  ['0 */5 * * * *', 'custom'],
  ['0 0-30 4 * * *', 'custom'],
  ['0 0 4 * * 1-5', 'custom'],
  ['0 0 4 * * MON', 'custom'],
  ['0 0 4 * * 5,7', 'custom'],
  ['0 0 4 1,15 * *', 'custom'],
  ['0 0 4 1 1 *', 'custom'],
  ['0 0 4 15 * 1', 'custom'],
  ['0 4 * * *', 'custom'],
  ['0 0 4 * * * 2027', 'custom'],
  ['', 'custom'],
])('the stored schedule "%s" reads as %s and is written back as it was', (schedule, preset) => {
  const state = parseScheduleString(schedule, true)
  expect(state.cronPreset).toBe(preset)
  expect(buildSchedule(state).split(/\s+/)).toEqual(schedule.split(/\s+/))
})

it.each([
  ['', ''],
  ['2026-01-05 04:00:59.123', '2026-01-05T04:00'],
  ['2026-01-05T04:00', '2026-01-05T04:00'],
  ['2026-01-05T04:00Z', formatLocalDateTime(new Date(Date.UTC(2026, 0, 5, 4)))],
  ['next week', 'next week'],
])('the date "%s" becomes "%s"', (stored, date) => {
  expect(parseScheduleString(stored, false)).toMatchObject({ isRecurring: false, oneTimeSchedule: date })
  expect(normalizeOneTimeSchedule(date)).toBe(date)
})

it('takes six fields for a recurring schedule, whatever its type says', () => {
  expect(parseScheduleString('0 0 4 * * *', false)).toMatchObject({ isRecurring: true, cronPreset: 'daily' })
})
