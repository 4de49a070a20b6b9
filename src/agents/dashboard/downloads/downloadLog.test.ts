/*
 * Checks the order of download rows and the colour class picked for a status.
 */
import { expect, it } from 'vitest'
import { downloadRows, statusTone } from './downloadLog'

it('puts the newest entry first and leaves those of one moment in order', () => {
  const entries = [
    { op_id: 'a', date: 5 },
    { op_id: 'b', date: 9 },
    { op_id: 'c', date: 5 },
  ]
  expect(downloadRows(entries).map(({ op_id }) => op_id)).toEqual(['b', 'a', 'c'])
})

// The patterns look anywhere in the status, so the part before the dot doesn't matter. A status
// that matches none of them gets an empty class.
it.each([
  ['download.completed', 'tone-ok'],
  ['download.started', 'tone-info'],
  ['mod.error', 'tone-bad'],
  ['download.queued', 'tone-warn'],
  ['download.cancelled', ''],
])('%s has the colour "%s"', (status, tone) => {
  expect(statusTone(status)).toBe(tone)
})
