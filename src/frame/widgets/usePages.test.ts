/*
 * Checks the bounds of pages, and what becomes of the current one when the list shrinks under it.
 */
import { expect, it } from 'vitest'
import { shallowRef } from 'vue'
import { usePages } from './usePages'

it.each([
  // entries, page, start, end, previous, next
  [0, 1, 0, 0, false, false],
  [15, 1, 1, 15, false, false],
  [16, 1, 1, 15, false, true],
  [16, 2, 16, 16, true, false],
  [14, 2, 1, 14, false, false],
])('of %d entries, page %d shows %d to %d', (count, page, start, end, hasPrevious, hasNext) => {
  const pages = usePages(() => Array(count).fill('entry'), 15)
  pages.open(page)
  expect(pages).toMatchObject({ start, end, pager: { hasPrevious, hasNext } })
  // An empty list has start and end 0, for which the sum would give one row.
  expect(pages.rows).toHaveLength(count ? end - start + 1 : 0)
})

it('goes on from the page that is shown when the list has become shorter', () => {
  const list = shallowRef(Array.from({ length: 25 }, (_, index) => index + 1))
  const pages = usePages(() => list.value, 10)
  pages.open(3)
  // Twelve entries fill two pages, so page 3 shows as 2. Going back counts from that 2 and reaches
  // page 1.
  list.value = list.value.slice(0, 12)
  expect([pages.rows, pages.current]).toEqual([[11, 12], 2])
  pages.pager.onPrevious()
  expect(pages.start).toBe(1)
})
