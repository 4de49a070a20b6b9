import { expect, it } from 'vitest'
import { newDownload } from '@/core/downloads/activeDownload'
import { orderDownloads } from './downloadOrder'

const at = (file_percentage: number) => ({
  ...newDownload('title', 'dayz_pc', 0),
  progress: { file_percentage },
})

it('sorts by progress, but leaves the rows of a list in use where they are', () => {
  const downloads = new Map([
    ['a', at(10)],
    ['b', at(50)],
    ['c', at(30)],
  ])
  const keys = (held?: string[]) => orderDownloads(downloads, held).map(([key]) => key)
  const before = keys()
  expect(before).toEqual(['b', 'c', 'a'])

  downloads.set('a', at(90)).set('d', at(5)).set('e', at(99)).delete('b')
  expect(keys(before)).toEqual(['c', 'a', 'e', 'd'])
  expect(keys()).toEqual(['e', 'a', 'c', 'd'])
})
