/*
 * Encrypts text with AES-256-GCM under a random key held in memory, and decrypts it with the same
 * key. Both go through `getKey`, which rejects the call while `isLocked` is set.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { Secrets } from '../../src/main/shell/shell'

/** A keyring that forgets everything when the test ends. A locked one opens as soon as it is asked again. */
export function memoryKeyring(): Secrets & { isLocked?: boolean } {
  const storedKey = randomBytes(32)
  function getKey() {
    if (keyring.isLocked) throw new Error('The keyring is locked')
    return storedKey
  }
  const keyring = {
    isLocked: false,
    isAvailable: async () => !keyring.isLocked,
    askAgain: () => void (keyring.isLocked = false),
    async encrypt(text: string) {
      const nonce = randomBytes(12)
      const cipher = createCipheriv('aes-256-gcm', getKey(), nonce)
      const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      // The order is 12 bytes of nonce, 16 of tag, then the text; `decrypt` cuts at 12 and 28
      // accordingly.
      return Buffer.concat([nonce, cipher.getAuthTag(), encrypted])
    },
    async decrypt(encrypted: Buffer) {
      const cipher = createDecipheriv('aes-256-gcm', getKey(), encrypted.subarray(0, 12))
      // The tag must be set before `final`, which throws if the data was changed.
      cipher.setAuthTag(encrypted.subarray(12, 28))
      return cipher.update(encrypted.subarray(28), undefined, 'utf8') + cipher.final('utf8')
    },
  }
  return keyring
}
