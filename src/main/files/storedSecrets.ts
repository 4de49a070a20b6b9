import type { Secrets } from '../shell/shell'

export type StoredSecrets = ReturnType<typeof createStoredSecrets>

/** Secrets as they lie in the manager's files: Base64 of the ciphertext, or plain where no keyring runs. */
export function createStoredSecrets(secrets: Secrets) {
  let hasWarned = false

  return {
    isAvailable: secrets.isAvailable,
    async canEncrypt() {
      const isAvailable = await secrets.isAvailable()
      if (!isAvailable && !hasWarned) {
        hasWarned = true
        console.warn(
          'No system keyring answers: passwords and sign-in are stored unencrypted, in files that only your account may read.',
        )
      }
      return isAvailable
    },
    encrypt: async (text: string) => (await secrets.encrypt(text)).toString('base64'),
    decrypt: (stored: string) => secrets.decrypt(Buffer.from(stored, 'base64')),
  }
}
