/*
 * Feeds `judgeAnswer` one answer per row and compares the whole verdict with the row's last three
 * values.
 */
import { expect, it } from 'vitest'
import { judgeAnswer } from './launcherReply'

const result = { name: 'Chernarus' }

// With a `failure`, `apiError` stays empty although the payload has an error text.
it.each([
  ['a listed server', { payload: { status: 0, result } }, 'success', result, ''],
  ['an unlisted one', { payload: { status: 1, error: 'timeout' } }, 'error', null, 'timeout'],
  ['a refused request', { payload: { status: 1, error: 'x' }, failure: 'HTTP 500' }, 'error', null, ''],
  ['something else', { payload: { raw: 'x' } }, 'idle', null, ''],
  ['a bare null', { payload: null }, 'idle', null, ''],
])('judges %s', (_, answer, outcome, listed, apiError) => {
  expect(judgeAnswer(answer)).toEqual({ outcome, listed, apiError })
})
