/*
 * Checks that blanks become single hyphens, non-ASCII letters vanish and 32 characters remain at
 * most.
 */
import { expect, it } from 'vitest'
import { cleanLabel } from './agentLabel'

it.each([
  ['my  game host', 'my-game-host'],
  ['Köln #1_a-b', 'Kln-1_a-b'],
  ['x'.repeat(40), 'x'.repeat(32)],
  ['хост', ''],
])('the label "%s" is kept as "%s"', (text, label) => expect(cleanLabel(text)).toBe(label))
