import { expect, it } from 'vitest'
import { newConnection } from '@/core/connections/registry'
import { emptyIssue, isIssueComplete, recentConsoleLines, writeIssueReport } from './issueReport'

it.each([
  ['1234567890', '', false],
  ['12345678901', '', true],
  ['12345678901', '   ', true],
  ['12345678901', 'op@example.net', true],
  ['12345678901', 'op@example', false],
  ['12345678901', 'op @example.net', false],
])('a report of "%s" from "%s" is complete: %s', (description, contactEmail, isComplete) => {
  expect(isIssueComplete({ ...emptyIssue(), title: 'T', description, contactEmail })).toBe(isComplete)
})

it('carries the last 50 lines of the console that are no debug lines', () => {
  const lines = Array.from({ length: 55 }, (_, index) => ({
    message: `line ${index + 1}`,
    channel: 'stdout' as const,
  }))
  const noise = { message: 'noise', channel: 'stdout' as const, logLevel: 'debug' }
  const typed = { message: '{}', channel: 'stdin' as const }

  const recent = recentConsoleLines([noise, ...lines, noise, typed, { message: ' ', channel: 'stdout' }])
  expect(recent).toHaveLength(49)
  expect(recent[0]).toBe('line 7')
})

it('tells the facts without any password', () => {
  const connection = newConnection({ name: 'fra', username: 'op', password: 'geheim', port: 8090 })
  const server = {
    id: 'a',
    process: { rcon_password: 'geheim', launch_params: ['-adminpassword=geheim'], affinity_mask: 2n ** 60n },
    environment: { priorityApiKey: 'geheim', metadata: '{"token":"geheim"}' },
  }
  const report = writeIssueReport(
    { ...emptyIssue(), title: 'Crash', description: 'It crashes.', selectedServer: 'a' },
    {
      timestamp: '2026-03-03T07:00:00Z',
      managerVersion: '1',
      connection,
      server,
      consoleLines: [{ message: 'started with -password geheim', channel: 'stdout' }],
    },
  )
  expect(report).toMatchObject({ type: 'bug', summary: 'Crash' })
  expect(report.text).toMatch(/^It crashes\.\n\n-{54}\nMetadata:\n\{\n\t"report"/)
  expect(report.text).not.toContain('geheim')
  expect(JSON.parse(report.text.split('Metadata:\n')[1]!)).toMatchObject({
    report: { contactEmail: null },
    agent: { host: 'unknown', port: 8090, username: 'op' },
    server: { id: 'a', details: { id: 'a' } },
  })
})
