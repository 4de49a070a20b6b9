const LETTERS = 'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ'
const DIGITS = '0123456789'
const ID_CHARACTERS = `${LETTERS}${DIGITS}!@#$%^&*?><`
/** Digits stand here twice, so that a password has more of them. */
const PASSWORD_CHARACTERS = `${LETTERS}${DIGITS}${DIGITS}`

// Random bytes are fetched in bulk: every request to an agent needs an id.
const pool = new Uint8Array(4096)
let next = pool.length

function randomByte() {
  if (next === pool.length) {
    crypto.getRandomValues(pool)
    next = 0
  }
  return pool[next++]!
}

/** Every place of the alphabet is equally likely: what seven bits name beyond its end is drawn again. */
function randomText(length: number, alphabet: string) {
  let text = ''
  while (text.length < length) text += alphabet[randomByte() & 127] ?? ''
  return text
}

export const generateUid = () => randomText(21, ID_CHARACTERS)

/** Names one request to an agent. */
export const generateIdempotenceKey = generateUid

export const generateShortId = () => randomText(8, ID_CHARACTERS)

/** Four digits or small letters that tell a copy from its original. */
export const generateNameSuffix = () => randomText(4, `${DIGITS}${LETTERS.slice(0, 26)}`)

/** For databases, whose tools stumble over signs. */
export const generateDatabasePassword = () => randomText(20, `${LETTERS}${DIGITS}`)

export const generateRandomPassword = () => randomText(24, PASSWORD_CHARACTERS)
