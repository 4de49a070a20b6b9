import { expect, it, vi } from 'vitest'
import { openSecrets } from './secrets'

const { getSecret } = vi.hoisted(() => ({ getSecret: vi.fn() }))
vi.mock('@napi-rs/keyring', () => ({
  AsyncEntry: class {
    getSecret = getSecret
  },
}))

it('asks a refused keyring again only when told to', async () => {
  getSecret.mockRejectedValue(new Error('unlock prompt was dismissed'))
  const secrets = openSecrets('Test')
  expect(await secrets.isAvailable()).toBe(false)
  await expect(secrets.decrypt(Buffer.alloc(40))).rejects.toThrow('dismissed')
  expect(getSecret).toHaveBeenCalledTimes(1)

  getSecret.mockResolvedValue([...Buffer.alloc(32, 7)])
  secrets.askAgain()
  expect(await secrets.decrypt(await secrets.encrypt('secret'))).toBe('secret')
})
