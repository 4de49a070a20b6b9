import { expect, it } from 'vitest'
import { toBase64 } from '@/core/values/base64'
import { GrowingFile } from './growingFile'

const bytes = (text: string) => new TextEncoder().encode(text)
const long = `${'long '.repeat(200).trim()}\n`

it.each([
  ['repeated lines', ['a\nb\na\n', 'a\nb\na\n', 'a\nb\na\n\na\n'], ['a', 'b', 'a', '', 'a']],
  ['a line that is still being written', ['one\ntw', 'one\ntwo', 'one\ntwo\nthree'], ['one', 'two', 'three']],
  ['a file that began anew', ['old 1\nold', 'new\n', 'new\nnewer\n'], ['old 1', 'old', 'new', 'newer']],
  ['a new file that is longer already', ['old\n', 'new 1\nnew 2\n'], ['old', 'new 1', 'new 2']],
  ['a file longer than what is compared', [long, `${long}new`, `${long}newer`], [long.trim(), 'newer']],
  ['an emptied file', ['a\n', '', 'a\n'], ['a', 'a']],
])('shows %s as it was written', (_, readings, lines) => {
  const file = new GrowingFile()
  const shown = readings.reduce<readonly string[]>(
    (all, text) => file.continue(all, toBase64(bytes(text))),
    [],
  )
  expect(shown).toEqual(lines)
})

it('waits for the rest of a character', () => {
  const whole = bytes('Müller\n')
  const file = new GrowingFile()
  const begun = file.continue([], toBase64(whole.subarray(0, 2)))
  expect(file.continue(begun, toBase64(whole))).toEqual(['Müller'])
})
