/*
 * Pins both version thresholds: '1.1.26' is still critical, '1.1.27' is only recommended and
 * '1.1.31' needs no notice, while a missing version gets neither a notice nor statistics.
 */
import { expect, it } from 'vitest'
import { supportsStatistics } from '@/core/connections/serverCounts'
import { updateNotice } from './agentVersion'

it.each([
  ['1.1.26', 'critical', true],
  ['1.1.23', 'critical', false],
  ['1', 'critical', false],
  ['1.1.27', 'recommended', true],
  ['v1.1.30', 'recommended', true],
  ['1.1.31', undefined, true],
  ['1.2', undefined, true],
  ['1.1.beta', undefined, true],
  [undefined, undefined, false],
])('an agent of version %s: notice %s, statistics %s', (version, notice, hasStatistics) => {
  expect(updateNotice(version)).toBe(notice)
  expect(supportsStatistics(version)).toBe(hasStatistics)
})
