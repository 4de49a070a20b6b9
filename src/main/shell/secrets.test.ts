/*
 * Runs `openSecrets` against two fakes, a keyring whose one answer `getSecret` each test sets, and
 * a Windows encryption that marks its output with a readable prefix. The platform is passed as an
 * argument, so both branches run on any system.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { openSecrets } from './secrets'

const { getSecret } = vi.hoisted(() => ({ getSecret: vi.fn() }))
vi.mock('@napi-rs/keyring', () => ({
  AsyncEntry: class {
    getSecret = getSecret
  },
}))

/** As Windows does it: what it hasn't encrypted itself is an error. */
vi.mock('@primno/dpapi', () => ({
  Dpapi: {
    protectData: (data: Buffer) => Buffer.from(`by Windows ${data.toString('hex')}`),
    unprotectData(data: Buffer) {
      const [, hex] = /^by Windows (.*)/.exec(String(data)) ?? []
      if (!hex) throw new Error('The parameter is incorrect')
      return Buffer.from(hex, 'hex')
    },
  },
}))

beforeEach(() => void getSecret.mockReset())

it('encrypts on Windows without the keyring, and still opens what the keyring encrypted', async () => {
  // 32 bytes is the length `readOrCreateKey` insists on. The fake entry has no `setSecret`, so a
  // key must be found at the first reading.
  getSecret.mockResolvedValue([...Buffer.alloc(32, 7)])
  const older = await openSecrets('Test', 'linux').encrypt('Größe')
  expect(await openSecrets('Test', 'win32').decrypt(older)).toBe('Größe')

  // A fresh `openSecrets` holds no key yet, so any use of the keyring from here on would fail the
  // test.
  getSecret.mockRejectedValue(new Error('VCRUNTIME140.dll is missing'))
  const secrets = openSecrets('Test', 'win32')
  expect(await secrets.isAvailable()).toBe(true)
  const encrypted = await secrets.encrypt('Größe')
  expect(encrypted.toString()).not.toContain('Größe')
  expect(await secrets.decrypt(encrypted)).toBe('Größe')
})

it('asks a refused keyring again only when told to', async () => {
  getSecret.mockRejectedValue(new Error('unlock prompt was dismissed'))
  const secrets = openSecrets('Test', 'linux')
  expect(await secrets.isAvailable()).toBe(false)
  // The remembered rejection arrives before these 40 zero bytes are looked at, hence the keyring's
  // message and not a decryption error.
  await expect(secrets.decrypt(Buffer.alloc(40))).rejects.toThrow('dismissed')
  expect(getSecret).toHaveBeenCalledTimes(1)

  getSecret.mockResolvedValue([...Buffer.alloc(32, 7)])
  secrets.askAgain()
  expect(await secrets.decrypt(await secrets.encrypt('secret'))).toBe('secret')
})
