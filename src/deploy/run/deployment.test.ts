import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { loadTranslations } from '@/core/texts/texts'
import { MINUTE } from '@/core/values/time'
import { deploy, type Order } from './deployment'
import { useDeploymentSteps } from './useDeploymentSteps'

const agent = vi.hoisted(() => ({ hasServer: false, create: async (): Promise<unknown> => 'lost' }))
vi.mock('./askDuringRun', () => ({
  askOnceDuringRun: () => agent.create(),
  askDuringRun: async () =>
    agent.hasServer
      ? { status: 'ok', server: { process: { ports: { game: 2302 } } } }
      : { status: 'error', error: 'unknown-server', details: '' },
}))

const order: Order = { agent: 'fra', id: 'rust-2', archive: 'rust.zip', ports: { game: 2302 } }

beforeAll(() => loadTranslations('en'))
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  ['appears late after all', true, [true, false], undefined],
  ['never appears', false, [true], 'expired'],
])('goes on after a lost request with a server that %s', async (_, appears, told, failure) => {
  agent.hasServer = false
  const steps = useDeploymentSteps()
  steps.reset({ withTemplate: false })
  const tellDelay = vi.fn()
  const run = deploy(order, steps, tellDelay)
  await vi.advanceTimersByTimeAsync(55_000)
  expect(tellDelay).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(tellDelay).toHaveBeenCalledExactlyOnceWith(true)
  agent.hasServer = appears
  await vi.advanceTimersByTimeAsync(540_000)
  expect((await run).failure?.error).toBe(failure)
  expect(tellDelay.mock.calls.flat()).toEqual(told)
})

it.each([{ status: 'ok' }, 'lost'])('goes on with a server whose creation takes long: %o', async reply => {
  agent.hasServer = true
  agent.create = () => new Promise(done => setTimeout(done, 20 * MINUTE, reply))
  const steps = useDeploymentSteps()
  steps.reset({ withTemplate: false })
  const tellDelay = vi.fn()
  const run = deploy(order, steps, tellDelay)
  await vi.advanceTimersByTimeAsync(11 * MINUTE)
  expect(tellDelay).toHaveBeenCalledExactlyOnceWith(true)
  await vi.advanceTimersByTimeAsync(10 * MINUTE)
  expect(await run).toMatchObject({ failure: undefined })
  expect(tellDelay).toHaveBeenLastCalledWith(false)
})
