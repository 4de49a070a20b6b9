import { translate } from '../texts/texts'
import { fromBase64, toBase64 } from '../values/base64'
import { canEncrypt } from '../values/canEncrypt'

/**
 * Encrypts the passwords that browser mode keeps in local storage. The key lives in the browser's database and can't
 * be taken out of it, so a copied storage file or a leaked text tells nothing. Browsers offer this to pages from HTTPS
 * and from the machine itself only; on any other page sealing fails and nothing is stored in the clear instead.
 */
const DATABASE = 'velmora-manager'
const STORE = 'keys'
const KEY_NAME = 'agent-passwords'
const IV_LENGTH = 12

let key: Promise<CryptoKey> | undefined
/** The list is read again and again; each password that can't be opened gets one line in the log. */
const unopened = new Set<string>()

export async function sealPassword(password: string): Promise<string> {
  const iv = crypto.getRandomValues(new Uint8Array(IV_LENGTH))
  const text = new TextEncoder().encode(password)
  const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, await passwordKey(), text)
  return toBase64(Uint8Array.of(...iv, ...new Uint8Array(sealed)))
}

/** Empty when the key that sealed the password is gone. */
export async function openPassword(sealed: string): Promise<string> {
  const usedKey = await passwordKey()
  try {
    const bytes = fromBase64(sealed)
    const iv = bytes.subarray(0, IV_LENGTH)
    const text = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, usedKey, bytes.subarray(IV_LENGTH))
    return new TextDecoder().decode(text)
  } catch (cause) {
    if (!unopened.has(sealed))
      console.error('[ws] A saved password could not be decrypted:', (cause as Error).name)
    unopened.add(sealed)
    return ''
  }
}

function passwordKey(): Promise<CryptoKey> {
  key ??= loadKey().catch(cause => {
    key = undefined // the next attempt may find the database open
    throw cause
  })
  return key
}

async function loadKey(): Promise<CryptoKey> {
  if (!canEncrypt()) throw new Error(translate('agents.setup.errors.insecure_page'))

  const fresh = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ])
  const opening = indexedDB.open(DATABASE, 1)
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE)
  const database = await settled(opening)
  try {
    // One transaction, so that two pages opened together agree on one key.
    const keys = database.transaction(STORE, 'readwrite').objectStore(STORE)
    const held: CryptoKey | undefined = await settled(keys.get(KEY_NAME))
    if (!held) await settled(keys.put(fresh, KEY_NAME))
    return held ?? fresh
  } finally {
    database.close()
  }
}

const settled = <Result>(request: IDBRequest<Result>) =>
  new Promise<Result>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
