/*
 * Tests share codes in both directions, and lists of bare ids. Codes are built by hand where a
 * faulty one is needed, and by `writeShareCode` for the round trip.
 */
import { expect, it } from 'vitest'
import { toBase64 } from '@/core/values/base64'
import { formatCleartextIds, parseCleartextIds, readShareCode, writeShareCode } from './shareCodes'

const encode = (value: unknown) => toBase64(new TextEncoder().encode(JSON.stringify(value)))
/**
 * The changes are spread last, so each case replaces just the fields it names in an otherwise
 * valid code.
 */
const code = (changes: object) => encode({ version: 1, title: 'Ä', ecosystem: 'steam', mods: [], ...changes })

it('carries a mod list to another server', () => {
  const mods = [
    { mod_id: 7, folder: '@CF', level: 0, server_mod: false },
    { mod_id: '8', folder: '@Größe', level: 1, server_mod: true },
  ]
  // The space and line end around the code stand for careless pasting, and the names reach beyond
  // Latin-1, which plain `btoa` would refuse.
  const found = readShareCode(` ${writeShareCode('Łódź', mods, mod => `Mod ${mod.mod_id}`)}\n`)
  expect(found).toEqual({
    title: 'Łódź',
    isRecovery: false,
    skipped: [],
    mods: mods.map(mod => ({ ...mod, title: `Mod ${mod.mod_id}` })),
  })
})

// An array passes the check for an object and fails only at its version, hence "undefined" as the
// actual one.
it.each([
  ['no Base64', '%', { fault: 'shareCodeParseError' }],
  ['a number', encode(5), { fault: 'shareCodeInvalidStructure' }],
  ['a list', encode([]), { fault: 'shareCodeVersionMismatch', actual: 'undefined' }],
  ['a newer version', code({ version: 2 }), { fault: 'shareCodeVersionMismatch', actual: '2' }],
  ['another ecosystem', code({ ecosystem: 'workshop' }), { fault: 'shareCodeEcosystemMismatch' }],
  ['no mods', code({ mods: {} }), { fault: 'shareCodeInvalidMods' }],
  ['a mod without an id', code({ mods: [{ title: 'CF' }] }), { fault: 'shareCodeInvalidMods' }],
  ['a wrong level', code({ mods: [{ mod_id: 1, level: 1.5 }] }), { fault: 'shareCodeInvalidMods' }],
])('refuses %s before anything is removed', (_, text, fault) => {
  expect(readShareCode(text)).toEqual(fault)
})

// The title's prefix makes the code a recovery: "n/a" isn't all digits and is skipped instead of
// refusing the whole list. The other mod has no title and takes its folder's name, and its 1
// becomes true.
it('takes from a recovery code what can be installed, and names the rest', () => {
  const mods = [{ mod_id: 'n/a' }, { mod_id: '12', folder: '@A', server_mod: 1 }]
  expect(readShareCode(code({ title: 'Recovery: 5', mods }))).toMatchObject({
    isRecovery: true,
    skipped: ['n/a'],
    mods: [{ mod_id: '12', title: '@A', server_mod: true }],
  })
})

// The second 456 is dropped, and the link yields 42 although its "ID" is in capitals. "12a" and "1
// 2" give nothing, since a piece must be all digits or hold an id parameter.
it('finds ids in pasted text and writes them bare', () => {
  const text = '123\n456;789, 456,https://workshop.example/?x=1&ID=42&y=3\nabc;12a;1 2'
  expect(parseCleartextIds(text)).toEqual(['123', '456', '789', '42'])
  expect(formatCleartextIds([7, ' 8 ', 'local', null])).toBe('7;8')
})
