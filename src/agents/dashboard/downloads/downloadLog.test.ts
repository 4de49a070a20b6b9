import { expect, it } from 'vitest'
import { downloadRows, pageOf, statusTone } from './downloadLog'

it.each([
  // entries, page, start, end, previous, next
  [0, 1, 0, 0, false, false],
  [15, 1, 1, 15, false, false],
  [16, 1, 1, 15, false, true],
  [16, 2, 16, 16, true, false],
  [14, 2, 1, 14, false, false],
])('of %d entries, page %d shows %d to %d', (count, page, start, end, hasPrevious, hasNext) => {
  const shown = pageOf(Array(count).fill('entry'), page)
  expect(shown).toMatchObject({ start, end, hasPrevious, hasNext })
  expect(shown.rows).toHaveLength(count ? end - start + 1 : 0)
})

it('puts the newest entry first and leaves those of one moment in order', () => {
  const entries = [
    { op_id: 'a', date: 5 },
    { op_id: 'b', date: 9 },
    { op_id: 'c', date: 5 },
  ]
  expect(downloadRows(entries).map(({ op_id }) => op_id)).toEqual(['b', 'a', 'c'])
})

it.each([
  ['download.completed', 'tone-ok'],
  ['download.started', 'tone-info'],
  ['mod.error', 'tone-bad'],
  ['download.queued', 'tone-warn'],
  ['download.cancelled', ''],
])('%s has the colour "%s"', (status, tone) => {
  expect(statusTone(status)).toBe(tone)
})
