import { expect, it } from 'vitest'
import { maskSecrets } from './secrets'

it('hides secrets at any depth', () => {
  const record = {
    process: { rcon_password: 'x', ports: { game: 2302 } },
    environment: { priorityApiKey: 'x', hasToken: true, password: '' },
    users: [{ name: 'op', credentials: { user: 'op' } }],
  }
  expect(maskSecrets(record, '?')).toEqual({
    process: { rcon_password: '?', ports: { game: 2302 } },
    environment: { priorityApiKey: '?', hasToken: true, password: '' },
    users: [{ name: 'op', credentials: '?' }],
  })
})
