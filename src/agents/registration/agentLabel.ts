const ADJECTIVES = [
  ...['radiant', 'celestial', 'cosmic', 'galactic', 'stellar'],
  ...['nebular', 'luminous', 'enigmatic', 'infinite', 'interstellar'],
]
const NOUNS = [
  ...['nebula', 'quasar', 'pulsar', 'supernova', 'black-hole'],
  ...['star-cluster', 'comet', 'asteroid', 'meteor', 'cosmic-ray'],
]

const oneOf = (words: readonly string[]) => words[Math.floor(Math.random() * words.length)]!

/** A label for whoever doesn't want to think of one. */
export const generateRandomAstroName = () => `${oneOf(ADJECTIVES)}-${oneOf(NOUNS)}`

/** What an agent label can keep of a text. */
export const cleanLabel = (text: string) =>
  text
    .replace(/\s+/g, '-')
    .replace(/[^\w-]/g, '')
    .slice(0, 32)
