/*
 * Checks reading and writing of configuration keys in both styles, including paths that are
 * blocked or absent.
 */
import { expect, it } from 'vitest'
import { readKey, writeKey } from './configKeys'

/**
 * Has a dotted name at the top and a nested object, so the same kind of key tells the two styles
 * apart.
 */
const document = { 'server.hostname': 'Rust', game: { name: 'Everon', mods: [], host: null, port: 2001 } }

// Inherited members don't count: `constructor` and `toFixed` give undefined.
it.each([
  ['server.hostname', 'key_value', 'Rust'],
  ['game.name', 'key_value', undefined],
  ['game.name', 'json', 'Everon'],
  ['game.host', 'json', null],
  ['game.host.name', 'json', undefined],
  ['game.port.toFixed', 'json', undefined],
  ['constructor', 'json', undefined],
] as const)('%s with the style %s is %s', (key, style, value) => {
  expect(readKey(document, key, style)).toBe(value)
})

it('makes the objects on a path, crosses null and leaves what stands in the way', () => {
  expect(writeKey({}, 'game.rules.name', 'x', 'json')).toEqual({ game: { rules: { name: 'x' } } })
  expect(writeKey({ game: null }, 'game.name', 'x', 'json')).toEqual({ game: { name: 'x' } })
  for (const game of [['a'], 'text', 5]) {
    const blocked = { game }
    // `toBe` asks for the very same object, not an equal copy.
    expect(writeKey(blocked, 'game.name', 'x', 'json')).toBe(blocked)
  }
  // `JSON.parse` makes `__proto__` an ordinary member; an object literal would set the prototype.
  expect(writeKey({}, '__proto__', 'x', 'key_value')).toEqual(JSON.parse('{"__proto__":"x"}'))
})

it('removes the last member only, and nothing where there is none', () => {
  expect(writeKey({ game: { name: 'x' } }, 'game.name', undefined, 'json')).toEqual({ game: {} })
  expect(writeKey(document, 'a2s.port', undefined, 'json')).toBe(document)
  expect(writeKey(document, 'game.port.a', undefined, 'json')).toBe(document)
  // The shared document was not altered by the writes above.
  expect(document.game.name).toBe('Everon')
})
