/*
 * Runs the browser-mode functions against a scripted network. A test queues replies in `answers`;
 * the stubbed `fetch` logs each URL in `asked` and hands out the oldest reply, and an empty queue
 * acts as a lost network. The functions are installed anew before each test, so neither cached
 * catalogues nor a changed content source pass from one test to the next.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { installWebFallbacks } from './webFallbacks'

const answers: Response[] = []
const asked: string[] = []
const json = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status })

beforeEach(() => {
  answers.length = asked.length = 0
  // This stored source is not among the allowed ones, so the default region's host has to appear
  // in the first URL asked.
  vi.stubGlobal('localStorage', { getItem: () => '{"advanced":{"contentSource":"elsewhere.example"}}' })
  vi.stubGlobal('fetch', async (url: string) => {
    asked.push(url)
    return answers.shift() ?? Promise.reject(new Error('no network'))
  })
  vi.spyOn(console, 'warn').mockReturnValue()
  // The clock must be faked before the install, which starts the hourly interval at once; a real
  // interval would not move with `advanceTimersByTimeAsync`.
  vi.useFakeTimers()
  installWebFallbacks()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('fetches a catalogue once, finds entries in it and asks the new source after a change', async () => {
  answers.push(json([{ id: 7, title: 'old' }, { title: 'no id' }, { id: 7, title: 'new' }]))
  // The string '7' finds the numeric id 7 because index keys are strings, and of two entries with
  // one id the later wins.
  expect(await exfunctions.requestModInfo('dayz', '7')).toEqual({ id: 7, title: 'new' })
  expect(await exfunctions.requestModList('dayz')).toHaveLength(3)
  expect(asked).toEqual(['https://content.torvex.example/workshop/dayz.json'])

  expect(await exfunctions.setContentSource('elsewhere.example')).toEqual({
    success: false,
    error: 'Invalid domain',
  })
  await exfunctions.setContentSource('gateway.torvex-ru.example')
  // A change of source leaves cached catalogues alone; without this the next question would get
  // the old list and fetch nothing.
  await exfunctions.clearModDataCache('dayz')
  answers.push(json([]))
  expect(await exfunctions.requestModList('dayz')).toEqual([])
  expect(asked[1]).toBe('https://gateway.torvex-ru.example/workshop/dayz.json')
})

it('renews what it has every hour, and keeps it where that fails', async () => {
  answers.push(json([{ id: 1, time_updated: 1 }]))
  await exfunctions.requestModList('rust')
  // The second renewal brings an object instead of a list, so the entry from the first one has to
  // survive it.
  for (const answer of [json([{ id: 1, time_updated: 2 }]), json({ error: 'moved' })]) {
    answers.push(answer)
    await vi.advanceTimersByTimeAsync(3_600_000)
    expect(await exfunctions.requestModInfo('rust', 1)).toEqual({ id: 1, time_updated: 2 })
  }
  expect(asked).toHaveLength(3)
})

it('keeps no failed fetch, so that the next question tries again', async () => {
  answers.push(json({}, 404))
  expect(await exfunctions.requestModList('dayz')).toEqual([])
  expect(await exfunctions.getModDataTimestamp('dayz')).toBeNull()
  expect(await exfunctions.requestModList('dayz')).toEqual([]) // no network
  answers.push(json([{ id: 1 }]))
  expect(await exfunctions.requestModList('dayz')).toEqual([{ id: 1 }])
})
