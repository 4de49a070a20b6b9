import { expect, it } from 'vitest'
import { executionRow, formatTs, statusTone } from './executions'

it('reads a run whatever its agent calls the fields', () => {
  const row = executionRow({
    task: 'nightly',
    state: 'FAILED',
    parameters: '{"keep":3,"zip":true}',
    details: '{}',
    stdout: ' \n',
  })
  expect(row).toMatchObject({ taskId: 'nightly', status: 'FAILED', time: '—', stdout: '' })
  expect([row.arguments, row.details, statusTone(row.status)]).toEqual([
    ['keep=3', 'zip=true'],
    undefined,
    'tone-bad',
  ])
  expect(executionRow({ parameters: '["a","b"]' }).arguments).toEqual(['a', 'b'])
  expect(executionRow({ details: '{"player":76561198000000001}' }).details).toContain('76561198000000001')
})

it('takes times in seconds, in milliseconds and as texts', () => {
  const times = [1_780_000_000, 1_780_000_000_000, new Date(1_780_000_000_000).toISOString()]
  expect(new Set(times.map(time => formatTs(time))).size).toBe(1)
  expect(formatTs('soon')).toBe('soon')
})
