import { expect, it } from 'vitest'
import { formatEventDetails } from './eventDetails'

it.each([
  [undefined, '{}'],
  ['', '{}'],
  [{ id: 76561198000000001n }, '{\n  "id": 76561198000000001\n}'],
  ['{"id":76561198000000001}', '{\n  "id": 76561198000000001\n}'],
  ['{"by":{"rcon_password":"geheim"}}', '{\n  "by": {\n    "rcon_password": "********"\n  }\n}'],
  ['the disk is full', 'the disk is full'],
])('details %s read %s', (details, text) => {
  expect(formatEventDetails(details)).toBe(text)
})
