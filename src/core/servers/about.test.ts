import { expect, it } from 'vitest'
import { dropConnection, newConnection, storeConnection } from '../connections/registry'
import { aboutServer } from './about'
import { noteServerRecords } from './liveServers'

it('a message names the server and its host, whatever screen shows them', () => {
  storeConnection(newConnection({ name: 'fra', displayName: 'Frankfurt' }))
  expect(aboutServer('fra', 'rust-1')).toBe('rust-1 · Frankfurt')
  noteServerRecords('fra', [{ id: 'rust-1', environment: { metadata: { human_readable: 'Monthly' } } }])
  noteServerRecords('fra', [{ id: 'rust-1', state: 'server.stopped' }])
  expect(aboutServer('fra', 'rust-1')).toBe('Monthly · Frankfurt')
  dropConnection('fra')
  expect(aboutServer('fra', 'rust-1')).toBe('Monthly · fra')
})
