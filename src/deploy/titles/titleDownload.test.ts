import { expect, it } from 'vitest'
import { judgeDownload, type AwaitedDownload } from './titleDownload'

const fresh: AwaitedDownload = {
  version: undefined,
  wasInstalled: false,
  since: 0,
  isAnswered: true,
  hasBegun: false,
}
const begun = { ...fresh, hasBegun: true }
const update = { ...begun, wasInstalled: true, version: 41 }

it.each([
  ['runs', begun, { downloading: true }, 5_000, undefined],
  ['is being unpacked', begun, { downloaded: true, locked: true }, 5_000, undefined],
  ['is complete', begun, { downloaded: true }, 5_000, 'downloaded'],
  ['was too quick to be seen', fresh, { downloaded: true }, 5_000, 'downloaded'],
  ['broke off', begun, { downloaded: false }, 5_000, 'failed'],
  ["hasn't begun", fresh, {}, 50_000, undefined],
  ['never began', fresh, {}, 61_000, 'failed'],
  ['brought a new build', update, { downloaded: true, version: 42 }, 5_000, 'downloaded'],
  ['broke off and left the old build', update, { downloaded: true, version: 41 }, 5_000, 'failed'],
  ['found nothing new', { ...update, hasBegun: false }, { downloaded: true, version: 41 }, 5_000, 'current'],
  [
    'has no answer yet',
    { ...update, hasBegun: false, isAnswered: false },
    { downloaded: true, version: 41 },
    5_000,
    undefined,
  ],
])('a download that %s', (_, awaited, status, now, outcome) => {
  expect(judgeDownload(awaited, status, now)).toBe(outcome)
})
