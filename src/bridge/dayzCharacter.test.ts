/*
 * Builds character blobs byte by byte and checks what parseCharacter makes of them. Small encoders
 * turn numbers and texts into little-endian byte lists, which item nests and character puts behind
 * a head of position, statistics and vitals. Their order has to match the order in which the
 * parser reads.
 */
import { expect, it } from 'vitest'
import { parseCharacter } from './dayzCharacter'

const uint16 = (value: number) => [value & 255, value >> 8]
const uint32 = (value: number) => [...uint16(value & 0xffff), ...uint16(value >>> 16)]
const float = (value: number) => [...new Uint8Array(Float32Array.of(value).buffer)]
const swapped = (value: number) => [...float(value).slice(2), ...float(value).slice(0, 2)]
/**
 * The length byte counts characters, so the text must be ASCII and at most 255 long.
 */
const text = (value: string) => [value.length, ...new TextEncoder().encode(value)]

function item(name: string, slot: string, condition: number, quantity: number, children: number[][] = []) {
  const state = [...Array<number>(16).fill(0xab), condition, ...uint32(quantity)]
  const body = [
    ...text(name),
    ...Array<number>(6).fill(0),
    ...text(slot),
    ...uint32(state.length),
    ...state,
    ...uint32(children.length),
    ...children.flat(),
  ]
  return [...uint32(body.length), ...body]
}

const character = (items: number[][]) =>
  Uint8Array.from([
    ...[9, 9],
    ...uint16(32_768),
    ...[swapped(1234.5), swapped(20.25), swapped(7000)].flat(),
    ...text('SurvivorM_Jose'),
    ...[...text('playtime'), ...float(61.5)],
    ...uint32(142),
    ...[65_535, 32_768, 0, 0, 0, 0, 0, 0].flatMap(uint16),
    ...[0, 0, 0, 0, 1, 0],
    ...[...uint16(7), ...uint32(items.length)],
    ...items.flat(),
  ])

it('reads where a character stands, how it is and what it carries', () => {
  // Condition code 2 gives 60 per cent, while 9 is outside the table and gives null, as does a
  // quantity of 150,000.
  const backpack = item('HuntingBag', 'Back', 2, 0, [item('Apple', '', 0, 150_000), item('Rag', '', 9, 3)])
  const record = parseCharacter(character([backpack]))
  expect(record).toMatchObject({
    version: 7,
    name: 'SurvivorM_Jose',
    position: { x: 1234.5, z: 20.25, y: 7000 },
    stats: { playtime: 61.5 },
    vitals: { blood_pct: 100, health_raw: 32_768, bleeding: true, broken_bones: false },
    items: [
      {
        name: 'HuntingBag',
        slot: 'Back',
        condition: 60,
        quantity: 0,
        persistent_id: 'AB'.repeat(16),
        children: [
          { name: 'Apple', condition: 100, quantity: null },
          { name: 'Rag', condition: null, quantity: 3 },
        ],
      },
    ],
  })
  expect(record.orientation).toBeCloseTo(180, 1)
})

it('goes on after a damaged item and ends with the bytes, whatever they count', () => {
  const knife = item('Knife', 'Hands', 0, 1)
  // The stated length is right, but the name claims 255 bytes in a body of 24. Only this item is
  // lost, and the next one starts in the right place.
  const damaged = [...uint32(24), ...Array<number>(24).fill(0xff)]
  const items = parseCharacter(character([knife, damaged, knife])).items
  expect(items.map(({ name }) => name)).toEqual(['Knife', '(corrupt)', 'Knife'])

  // The eight states take bytes 48 to 63, so this cut falls among them.
  expect(() => parseCharacter(character([knife]).subarray(0, 60))).toThrow()
})
