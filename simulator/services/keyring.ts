import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { Secrets } from '../../src/main/shell/shell'

/** A keyring that forgets everything when the test ends. */
export function memoryKeyring(): Secrets {
  const key = randomBytes(32)
  return {
    isAvailable: async () => true,
    async encrypt(text) {
      const nonce = randomBytes(12)
      const cipher = createCipheriv('aes-256-gcm', key, nonce)
      const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([nonce, cipher.getAuthTag(), encrypted])
    },
    async decrypt(encrypted) {
      const cipher = createDecipheriv('aes-256-gcm', key, encrypted.subarray(0, 12))
      cipher.setAuthTag(encrypted.subarray(12, 28))
      return cipher.update(encrypted.subarray(28), undefined, 'utf8') + cipher.final('utf8')
    },
  }
}
