/*
 * Checks how status documents are read and judged: when services count as operational, which
 * colour a country gets, and what becomes of malformed figures.
 */
import { expect, it } from 'vitest'
import { healthColour, isOperational, readCdnStatus, readSystemStatus } from './systemStatus'

// A null maintenance or null messages are dropped before judging, but a null service counts as
// down, and so does a single notice.
it.each([
  [{ 'steam:indexer': true, messages: [] }, true],
  [{ 'steam:indexer': true, messages: ['Slow downloads'] }, false],
  [{ 'steam:maintenance': true, 'steam:indexer': true }, true],
  [{ 'steam:maintenance': false, 'steam:indexer': true }, false],
  [{ 'other:service': null }, false],
  [{ 'steam:indexer': true, 'steam:maintenance': null, messages: null }, true],
])('%j is operational: %s', (status, isFine) => {
  expect(isOperational(readSystemStatus(status))).toBe(isFine)
})

// Unhealthy servers outweigh the load, and 70 itself isn't busy yet.
it.each([
  [1, 95, '#ef4444'],
  [0, 70, '#22c55e'],
  [0, 70.1, '#eab308'],
])('%d unhealthy servers at %d %% load are %s', (unhealthy, average_load, colour) => {
  expect(healthColour({ country_code: 'DE', healthy: 1, total: 2, unhealthy, average_load })).toBe(colour)
})

it('takes figures as numbers, whatever the document holds', () => {
  // Text that is no number becomes 0, while '3' becomes 3; the null entry is dropped.
  const country = { country_code: 'DE', healthy: '<img src=x>', total: '3', average_load: 12.5 }
  expect(readCdnStatus({ cdn_status: { countries: [country, null], healthy: 2 } })).toEqual({
    countries: [{ country_code: 'DE', healthy: 0, total: 3, unhealthy: 0, average_load: 12.5 }],
    healthy: 2,
    total: 0,
    unhealthy: 0,
    average_load: 0,
  })
  expect(readCdnStatus({ cdn_status: {} })).toBeUndefined()
})
