import { beforeAll, expect, it } from 'vitest'
import { loadTranslations } from '@/core/texts/texts'
import { adoptAgents, agentListFileName, readAgentList, writeAgentList } from './agentListFile'

beforeAll(() => loadTranslations('en'))

const agent = (name: string) => ({
  name,
  url: 'wss://host.example:8090/ws',
  username: 'root',
  password: 'pä55',
  displayName: `${name} 01`,
  hierarchy: 0,
  autoConnect: true,
})
const now = new Date('2026-03-03T23:30:00.000Z')

const fileOf = (document: unknown) => Buffer.from(JSON.stringify(document)).toString('base64')

it('writes five lines that older managers read', () => {
  const agents = [agent('Köln'), agent('東京')]
  const lines = writeAgentList(agents, now).split('\n')
  expect(lines).toHaveLength(5)
  expect(lines.slice(2, 4)).toEqual(['# Agents: 2', ''])
  expect(JSON.parse(Buffer.from(lines[4]!, 'base64').toString())).toEqual({
    version: '1.0',
    timestamp: '2026-03-03T23:30:00.000Z',
    agents,
    count: 2,
  })
  expect(agentListFileName(now)).toBe('manager-agents-2026-03-03.txt')
})

it('reads what it wrote, also after an editor has changed the line ends and added remarks', () => {
  const agents = [agent('Köln')]
  const text = `# from Anna\n${writeAgentList(agents, now)}\n\nmore`.replaceAll('\n', '\r\n')
  expect(readAgentList(text)).toEqual(agents)
})

it.each([
  ['# only remarks\n\n', 'Invalid file format: No data found'],
  [fileOf({ version: '1.0' }), 'Invalid file format: Missing agents data'],
  [fileOf(null), 'Invalid file format: Missing agents data'],
  ['no base64!', 'Invalid file format: Missing agents data'],
  [Buffer.from([0xff, 0xfe]).toString('base64'), 'Invalid file format: Missing agents data'],
  [Buffer.from('no JSON').toString('base64'), 'Invalid file format: Missing agents data'],
])('refuses %j', (text, message) => {
  expect(() => readAgentList(text)).toThrow(message)
})

it('gives every newcomer a free name, takes only what connects it, and reports what it leaves out', () => {
  const suffixes = ['aaaa', 'aaaa', 'bbbb']
  const entries = [
    agent('a'),
    agent('b'),
    agent('b'),
    null,
    { name: 'c' },
    { ...agent('d'), url: 'http://d' },
  ]
  const { agents, results } = adoptAgents(entries, ['a', 'a_aaaa'], () => suffixes.shift() ?? 'cccc')
  const { url, username, password } = agent('a')
  expect(agents).toEqual(['a_bbbb', 'b', 'b_cccc'].map(name => ({ name, url, username, password })))
  expect(results.map(({ imported, status }) => [imported, status])).toEqual([
    ['a_bbbb', 'success'],
    ['b', 'success'],
    ['b_cccc', 'success'],
    [null, 'failed'],
    [null, 'failed'],
    [null, 'failed'],
  ])
  expect(results[5]).toMatchObject({ original: 'd', error: expect.stringContaining('address') })
})
