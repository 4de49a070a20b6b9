import { expect, it } from 'vitest'
import { labelOf } from './fileLabel'

const facts = {
  isDayz: true,
  workshop: { 1559212036: { title: 'CF' }, 5: { title: 'Old' }, 6: {} },
  mods: new Set(['1559212036']),
  template: 'dayzOffline.enoch',
}
const folder = (path: string) => ({ path, name: path.split(/[\\/]/).at(-1)!, children: [] })
const time = new Date(2024, 4, 1, 13, 7, 9).getTime()

it.each([
  [`log_storage/${time / 1000}`, { text: 'May 1, 2024 13:07:09', digits: `${time / 1000}` }],
  [`log_storage\\${time}`, { text: 'May 1, 2024 13:07:09', digits: `${time}` }],
  [`log_storage/a/${time / 1000}`, { text: `${time / 1000}` }],
  ['@1559212036', { text: 'CF', mod: 'active' }],
  ['@5', { text: 'Old', mod: 'inactive' }],
  ['@6', { text: '@6' }],
  ['@toString', { text: '@toString' }],
  ['mpmissions/dayzOffline.enoch', { text: 'dayzOffline.enoch', isMission: true }],
])('%s is shown as %o', (path, label) => {
  expect(labelOf(folder(path), facts)).toMatchObject(label)
})

it('other games have no mod folders of that kind', () => {
  expect(labelOf(folder('@5'), { ...facts, isDayz: false })).toEqual({ text: '@5' })
})
