/*
 * Checks how pushed messages become text, and how text becomes rows of the console.
 */
import { expect, it } from 'vitest'
import { rconLines, rconText } from './rconLines'

it.each([
  ['dayz_pc', 'Player #0 connected', 'Player #0 connected'],
  ['rust_staging_pc', '{"Message":"[CHAT] hello","Identifier":0}', '[CHAT] hello'],
  ['rust_pc', 'not JSON', undefined],
  ['rust_pc', 'null', undefined],
])('%s says %s', (title, data, text) => {
  // The text 'null' is valid JSON, but taking `Message` out of null throws, so it ends like 'not
  // JSON'.
  expect(rconText(title, data)).toBe(text)
})

it('gives every line of a message its own row', () => {
  const lines = [
    ...rconLines('stdin', '> status'),
    ...rconLines('rcon', 'a\r\nb'),
    ...rconLines('error', 'c'),
  ]
  expect(lines.map(({ message, channel, logLevel }) => [message, logLevel ?? channel])).toEqual([
    ['> status', 'stdin'],
    ['a', 'response'],
    ['b', 'response'],
    ['c', 'error'],
  ])
})
