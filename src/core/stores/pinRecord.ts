import { fromBase64, toBase64 } from '../values/base64'

/** What is kept of a PIN: enough to check an entry, too little to read the digits. */
export interface PinRecord {
  /** 16 random bytes in Base64. */
  salt: string
  /** PBKDF2 with HMAC-SHA-256 over the six digits, in Base64. */
  digest: string
  iterations: number
}

const ITERATIONS = 600_000
const SALT_BYTES = 16
const DIGEST_BITS = 256

export const isSixDigits = (value: unknown): value is string =>
  typeof value === 'string' && /^[0-9]{6}$/.test(value)

export function isPinRecord(value: unknown): value is PinRecord {
  const record = value as PinRecord | null
  return (
    typeof record === 'object' &&
    record !== null &&
    isBase64(record.salt) &&
    isBase64(record.digest) &&
    Number.isInteger(record.iterations) &&
    record.iterations > 0
  )
}

export async function createPinRecord(pin: string): Promise<PinRecord> {
  const salt = crypto.getRandomValues(new Uint8Array(SALT_BYTES))
  return {
    salt: toBase64(salt),
    digest: toBase64(await digestPin(pin, salt, ITERATIONS)),
    iterations: ITERATIONS,
  }
}

export async function matchesPinRecord(pin: string, record: PinRecord) {
  const digest = await digestPin(pin, fromBase64(record.salt), record.iterations)
  return isSameBytes(digest, fromBase64(record.digest))
}

async function digestPin(pin: string, salt: Uint8Array<ArrayBuffer>, iterations: number) {
  const key = await crypto.subtle.importKey('raw', new TextEncoder().encode(pin), 'PBKDF2', false, [
    'deriveBits',
  ])
  const bits = await crypto.subtle.deriveBits(
    { name: 'PBKDF2', hash: 'SHA-256', salt, iterations },
    key,
    DIGEST_BITS,
  )
  return new Uint8Array(bits)
}

/** Takes the same time wherever the bytes differ. */
function isSameBytes(one: Uint8Array, other: Uint8Array) {
  if (one.length !== other.length) return false
  let difference = 0
  for (let index = 0; index < one.length; index++) difference |= one[index]! ^ other[index]!
  return difference === 0
}

const isBase64 = (text: unknown) => typeof text === 'string' && /^(?:[\w+/]{4})*[\w+/]{2,4}={0,2}$/.test(text)
