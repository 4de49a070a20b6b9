import { expect, it } from 'vitest'
import type { TitleStatus } from '@/core/protocol/titles'
import { judgeDownload, type AwaitedDownload } from './titleDownload'

const fresh: AwaitedDownload = {
  version: undefined,
  wasInstalled: false,
  since: 0,
  quietSince: 1_000,
  hasBegun: false,
}
const begun = { ...fresh, hasBegun: true }
const update = { ...begun, wasInstalled: true, version: 41 }
const announced = { ...update, announced: { state: 'downloading' } }

const unbegun = { ...update, hasBegun: false }
const old = { downloaded: true, version: 41 }

it.each<[string, AwaitedDownload, TitleStatus, number, string | undefined, isOutdated?: boolean]>([
  ['runs', begun, { downloading: true }, 5_000, undefined],
  ['is being unpacked', begun, { downloaded: true, locked: true }, 5_000, undefined],
  ['is complete', begun, { downloaded: true }, 5_000, 'downloaded'],
  ['was too quick to be seen', fresh, { downloaded: true }, 5_000, 'downloaded'],
  ['broke off', begun, { downloaded: false }, 5_000, 'failed'],
  ["hasn't begun", fresh, {}, 50_000, undefined],
  ['never began', fresh, {}, 61_000, 'failed'],
  ['brought a new build', update, { downloaded: true, version: 42 }, 5_000, 'downloaded'],
  ['broke off and left the old build', update, old, 5_000, 'failed', true],
  ['only mended the newest build', update, old, 5_000, 'downloaded'],
  ['was announced, but not its end', announced, old, 5_000, 'failed'],
  ['was announced to its end', { ...update, announced: { state: 'completed' } }, old, 5_000, 'downloaded'],
  ['found nothing new', unbegun, old, 1_000, 'current'],
  ['may still bring the known update', unbegun, old, 5_000, undefined, true],
  ['never brought the known update', unbegun, old, 6_000, 'current', true],
  ['has no answer yet', { ...unbegun, quietSince: undefined }, old, 5_000, undefined],
])('a download that %s', (_, awaited, status, now, outcome, isOutdated = false) => {
  expect(judgeDownload(awaited, status, isOutdated, now)).toBe(outcome)
})
