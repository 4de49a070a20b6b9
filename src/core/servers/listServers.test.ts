import { afterEach, expect, it, vi } from 'vitest'
import { dropConnection, newConnection, storeConnection } from '../connections/registry'
import { listServers } from './listServers'

const answers = vi.hoisted(() => ({}) as Record<string, object>)
vi.mock('../asking/askAgent', () => ({
  askAgent: async (_agent: string, action: string, { server }: { server?: string }) =>
    answers[server ?? action],
}))
afterEach(() => dropConnection('a'))

const refused = { status: 'error', error: 'permission-denied', details: '' }
const lost = { status: 'error', error: 'expired', details: '' }
const found = (id: string) => ({ status: 'ok', server: { id } })

it.each([
  ['refuses the list', { servers: refused, 1: found('1'), 2: refused }, { servers: [{ id: '1' }] }],
  ['says nothing about one server', { servers: refused, 1: found('1'), 2: lost }, lost],
  ['says nothing at all', { servers: lost, 1: found('1'), 2: found('2') }, lost],
])('lists the servers that a user may see, when the agent %s', async (_, told, list) => {
  Object.assign(answers, told)
  const server_permissions = { 1: ['server.view'], 2: ['*'], 3: ['server.start'] }
  storeConnection(newConnection({ name: 'a', permissions: [], server_permissions }))
  expect(await listServers('a')).toMatchObject(list)
})
