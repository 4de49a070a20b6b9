/*
 * Checks that a switched text keeps its spelling and which field a value gets.
 */
import { expect, it } from 'vitest'
import { detectTextKind, preserveStringBoolean } from './valueKinds'

it.each([
  [false, 'True', 'False'],
  [true, 'FALSE', 'TRUE'],
  [true, 'false', 'true'],
  [true, 'TRue', 'True'],
  [false, 'tRUE', 'false'],
])('switched to %s, "%s" becomes "%s"', (on, previous, text) => {
  expect(preserveStringBoolean(on, previous)).toBe(text)
})

// The match covers the whole text, so the leading space makes " true" an ordinary string.
it.each([
  ['True', 'string_boolean'],
  [' true', 'string'],
  [7n, 'number'],
  [null, 'string'],
])('%s gets the field for %s', (value, kind) => {
  expect(detectTextKind(value)).toBe(kind)
})
