import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { unanswered } from '../asking/noAnswer'
import { newConnection } from '../connections/registry'
import { loadTranslations } from '../texts/texts'
import { HOUR, MINUTE } from '../values/time'
import { requestTransfer } from './request'
import { failed } from './transfer'

/** A browser's request whose other end is the test. */
class FakeRequest extends EventTarget {
  static last: FakeRequest
  upload = new EventTarget()
  status = 0
  response = new Blob()
  open() {}
  setRequestHeader() {}
  getResponseHeader = () => ''
  abort() {}
  send() {
    FakeRequest.last = this
  }
  answer(status: number, text: string) {
    Object.assign(this, { status, response: new Blob([text]) })
    this.dispatchEvent(new Event('load'))
  }
}

beforeAll(() => loadTranslations('en'))
beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('XMLHttpRequest', FakeRequest)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const agent = newConnection({ name: 'Alpha' })
const send = (path: '/upload' | '/download') =>
  requestTransfer(agent, { path, body: path === '/upload' ? new FormData() : '{}' })
const move = (loaded: number) =>
  FakeRequest.last.upload.dispatchEvent(Object.assign(new Event('progress'), { loaded }))
const isSent = () => FakeRequest.last.upload.dispatchEvent(new Event('load'))

it.each([
  [200, '{"status":"ok"}', 'ok'],
  [200, 'Stored', 'ok'],
  [200, '{"status":"error","error":"no-space","details":"Disk full"}', failed('[no-space] Disk full')],
  [507, ' Disk full\n', failed('HTTP 507: Disk full')],
  [502, 'x'.repeat(9_000), failed(`HTTP 502: ${'x'.repeat(200)}`)],
  [500, '', failed('HTTP 500')],
  [403, 'Unknown token', unanswered],
  [502, '', unanswered],
])('an upload that is answered with %s %s', async (status, text, outcome) => {
  const sending = send('/upload')
  isSent()
  FakeRequest.last.answer(status, text)
  expect(await sending).toMatchObject(outcome === 'ok' ? { status: 'ok' } : (outcome as object))
})

it('takes a file that reads like a refusal for a file', async () => {
  const fetching = send('/download')
  FakeRequest.last.answer(200, '{"status":"error"}')
  expect(await fetching).toMatchObject({ status: 'ok' })
})

it('calls a transfer on which nothing moves failed only if it was not sent whole, and no sleep a standstill', async () => {
  const stuck = send('/upload')
  const half = send('/upload')
  move(9_000_000)
  const silent = send('/upload')
  move(9_000_000)
  isSent()
  vi.setSystemTime(Date.now() + HOUR) // the machine sleeps
  vi.advanceTimersByTime(60_000)
  const ended = vi.fn()
  void Promise.race([stuck, half, silent]).then(ended)
  await vi.advanceTimersByTimeAsync(59_000)
  expect(ended).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1_000)
  expect(await stuck).toEqual(failed('The transfer has stalled'))
  // What the browser has sent can still be on its way, if it is much.
  void Promise.race([half, silent]).then(() => ended('late'))
  await vi.advanceTimersByTimeAsync(8 * MINUTE)
  expect(ended).not.toHaveBeenCalledWith('late')
  vi.advanceTimersByTime(10 * MINUTE)
  expect(await half).toEqual(failed('The transfer has stalled'))
  expect(await silent).toEqual(unanswered)
})
