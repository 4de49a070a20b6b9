import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { Secrets } from './shell'

const KEY_BYTES = 32
const NONCE_BYTES = 12
const TAG_BYTES = 16
/** A locked keyring asks the operator for its password; this is the time to type it. */
const KEYRING_TIMEOUT_MS = 60_000

export function openSecrets(service: string, platform = process.platform): Secrets {
  const keyring = openKeyring(service)
  return platform === 'win32' ? protectByAccount(keyring) : keyring
}

/**
 * Windows encrypts for the account itself, whether its keyring opens or not. What it can't open was encrypted by an older
 * version, with the key in the keyring.
 */
function protectByAccount(keyring: Secrets): Secrets {
  async function encrypt(text: string) {
    const { Dpapi } = await import('@primno/dpapi')
    return Buffer.from(Dpapi.protectData(Buffer.from(text), null, 'CurrentUser'))
  }

  return {
    isAvailable: () =>
      encrypt('a try').then(
        () => true,
        () => false,
      ),
    askAgain: keyring.askAgain,
    encrypt,
    async decrypt(data) {
      const { Dpapi } = await import('@primno/dpapi')
      try {
        return Buffer.from(Dpapi.unprotectData(data, null, 'CurrentUser')).toString()
      } catch {
        return keyring.decrypt(data)
      }
    },
  }
}

/**
 * The keyring holds one random key under the name `service`; texts are encrypted with it here (AES-256-GCM),
 * since keyrings limit the size of what they keep.
 */
function openKeyring(service: string): Secrets {
  let key: Promise<Buffer> | undefined
  let hasFailed = false

  function getKey() {
    if (!key) {
      hasFailed = false
      key = readOrCreateKey(service)
      key.catch(() => (hasFailed = true))
    }
    return key
  }

  return {
    isAvailable: () =>
      getKey().then(
        () => true,
        () => false,
      ),

    askAgain() {
      if (hasFailed) key = undefined
    },

    async encrypt(text) {
      const nonce = randomBytes(NONCE_BYTES)
      const cipher = createCipheriv('aes-256-gcm', await getKey(), nonce)
      const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([nonce, cipher.getAuthTag(), encrypted])
    },

    async decrypt(data) {
      const nonce = data.subarray(0, NONCE_BYTES)
      const tag = data.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES)
      const decipher = createDecipheriv('aes-256-gcm', await getKey(), nonce, { authTagLength: TAG_BYTES })
      decipher.setAuthTag(tag)
      const text = decipher.update(data.subarray(NONCE_BYTES + TAG_BYTES), undefined, 'utf8')
      return text + decipher.final('utf8')
    },
  }
}

async function readOrCreateKey(service: string): Promise<Buffer> {
  const { AsyncEntry } = await import('@napi-rs/keyring')
  // The other Linux store lives in the kernel and forgets its keys, and with them every saved password.
  const entry = new AsyncEntry(service, 'encryption key', { linux: { store: 'secret-service' } })
  const deadline = AbortSignal.timeout(KEYRING_TIMEOUT_MS)

  let stored = await entry.getSecret(deadline)
  if (!stored) {
    await entry.setSecret(randomBytes(KEY_BYTES), deadline)
    stored = await entry.getSecret(deadline)
  }
  if (stored?.length !== KEY_BYTES) throw new Error('The keyring did not keep the encryption key')
  return Buffer.from(stored)
}
