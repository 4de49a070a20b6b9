import { expect, it } from 'vitest'
import { toBase64 } from '@/core/values/base64'
import { canEditExternally, canOpenInFileViewer, isReadable } from './fileKinds'
import { isBinary, isEditable, readFileText, withLineEnds } from './fileText'
import { isUpdateManifest } from './updateManifest'

it.each([
  ['types.xml', true, true, true],
  ['Makefile', true, true, true],
  ['players.db', true, true, false],
  ['Players.db', false, false, false],
  ['dayz.bikey', true, false, false],
  ['server.dll', false, false, false],
])('%s is read: %s, opened: %s, edited in other programs: %s', (name, ...answers) => {
  expect([isReadable(name), canOpenInFileViewer(name), canEditExternally(name)]).toEqual(answers)
})

it.each([
  ['a text', 'größe', true],
  ['a text with a byte-order mark', '\uFEFF<types/>', true],
  ['an empty file', '', true],
])('%s comes back to the letter', (_, text, isExact) => {
  expect(readFileText(toBase64(new TextEncoder().encode(text)))).toEqual({ text, isExact })
})

it.each([
  ['a', 'ab'],
  ['ab', 'abö'],
  ['abc', 'abcdefgh'],
  ['', 'a'],
  ['abcd', 'abcd'],
  ['abcd', 'abXdef'],
  ['abcd', 'abcXef'],
  ['abcdef', 'abc'],
  ['abc', 'abc\uFEFF'],
])('reads %j on to %j', (before, after) => {
  const read = (text: string) => toBase64(new TextEncoder().encode(text))
  const known = { raw: read(before), text: before, isExact: true }
  expect(readFileText(read(after), known)).toEqual({ text: after, isExact: true })
})

it.each([
  ['a picture', [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 0, 0, 0, 0x0d], true, false],
  ['a text in another encoding', [0x67, 0x72, 0xf6, 0xdf, 0x65], false, false],
  ['UTF-16 without a mark', [0x61, 0, 0x62, 0], false, false],
  ['a text', [0x61, 0x62], false, true],
])('%s is binary: %s, and may be edited: %s', (_, bytes, ...answers) => {
  const file = readFileText(toBase64(Uint8Array.from(bytes)))
  expect([isBinary(file), isEditable(file)]).toEqual(answers)
})

it('writes the line ends of the host', () => {
  expect(withLineEnds('a\r\nb\rc\n', false)).toBe('a\nb\nc\n')
  expect(withLineEnds('a\r\nb\rc\n', true)).toBe('a\r\nb\r\nc\r\n')
})

const manifest = '{ "current_snapshot": {}, "new_shapshot": {} }'
it.each([
  ['1798689609.json', '{}', true],
  ['logs/1798689609.json', '{}', false],
  ['logs/1798689609.json', manifest, true],
  ['logs/update_snapshot-17.json', manifest, true],
  ['logs/update_snapshot-17.json', '{ "current_snapshot"', false],
  ['logs/config.json', manifest, false],
])('%s with %s tells of an update: %s', (path, contents, isManifest) => {
  expect(isUpdateManifest({ path, name: path.split('/').at(-1)!, contents })).toBe(isManifest)
})
