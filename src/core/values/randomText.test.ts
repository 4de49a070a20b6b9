/*
 * Draws 2,000 texts of each kind and checks their form, alphabet and uniqueness.
 */
import { expect, it } from 'vitest'
import { generateRandomPassword, generateShortId, generateUid } from './randomText'

const many = (generate: () => string) => Array.from({ length: 2_000 }, generate)

// 52 letters, 10 digits and 11 signs make 73. Passwords have their digits twice in the alphabet,
// but the set counts them once: 62.
it.each([
  ['ids', generateUid, /^[\w!@#$%^&*?><]{21}$/, 73],
  ['short ids', generateShortId, /^[\w!@#$%^&*?><]{8}$/, 73],
  ['passwords', generateRandomPassword, /^[a-zA-Z0-9]{24}$/, 62],
])('%s use their whole alphabet and nothing else', (_name, generate, form, characters) => {
  const texts = many(generate)
  for (const text of texts) expect(text).toMatch(form)
  expect(new Set(texts.join('')).size).toBe(characters)
  expect(new Set(texts).size).toBe(texts.length)
})
