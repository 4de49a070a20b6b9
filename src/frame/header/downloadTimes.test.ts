import { expect, it } from 'vitest'
import { newDownload } from '@/core/downloads/activeDownload'
import { elapsedText, formatElapsedMs, liveDownload } from './downloadTimes'

it.each([
  [0, '0s'],
  [59_999, '59s'],
  [60_000, '01:00'],
  [3_599_000, '59:59'],
  [3_600_000, '01:00:00'],
  [360_000_000, '100:00:00'],
])('%d ms read %s', (elapsedMs, text) => {
  expect(formatElapsedMs(elapsedMs)).toBe(text)
})

const download = (state: 'queued' | 'downloading' | 'completed', lastUpdate: number) => ({
  ...newDownload('title', 'dayz_pc', 1_000),
  state,
  lastUpdate,
})

it('counts on for the download that was heard of last, and for the first by name of two', () => {
  const downloads = new Map([
    ['title-b', download('downloading', 9_000)],
    ['title-a', download('downloading', 9_000)],
    ['title-c', download('downloading', 5_000)],
    ['title-0', download('completed', 20_000)],
  ])
  expect(liveDownload(downloads)).toBe('title-a')
  expect(elapsedText(downloads.get('title-a')!, true, 31_000)).toBe('30s')
  expect(elapsedText(downloads.get('title-b')!, false, 31_000)).toBe('8s')
  expect(elapsedText(downloads.get('title-0')!, false, 31_000)).toBe('')
})
