import { expect, it } from 'vitest'
import { readPbo } from './readPbo'

const text = (value: string) => [...Array.from(value, sign => sign.charCodeAt(0)), 0]
const uint32 = (value: number) => [...new Uint8Array(Uint32Array.of(value).buffer)]
const entry = (name: string, method = '\0\0\0\0', size = 0) => [
  ...text(name),
  ...text(method).slice(0, 4),
  ...[0, 0, 0, size].flatMap(uint32),
]
const read = (...parts: number[][]) => readPbo(Uint8Array.from([...parts, entry('')].flat()))

it.each([
  [
    'with values at its head',
    read(entry('', 'sreV'), text('prefix'), text('a\\b'), text('odd'), text(''), entry('é.c', undefined, 7)),
    [
      ['prefix', 'a\\b'],
      ['odd', undefined],
    ],
    [['é.c', 7]],
  ],
  [
    'without values',
    read(entry('10.c', undefined, 5), entry('2.c', undefined, 6), entry('10.c', undefined, 8)),
    [],
    [
      ['10.c', 8],
      ['2.c', 6],
    ],
  ],
  [
    'that begins with a packed file',
    read(entry('a.c', 'srpC', 5), entry('b.c')),
    [],
    [
      ['a.c', 5],
      ['b.c', 0],
    ],
  ],
])('lists an archive %s', (_, { meta, files }, values, sizes) => {
  expect(meta).toEqual(values)
  expect(files.map(({ filename, datasize }) => [filename, datasize])).toEqual(sizes)
})

it('refuses what is too short for an archive', () => {
  expect(() => readPbo(Uint8Array.of(0, 1, 2))).toThrow()
})
