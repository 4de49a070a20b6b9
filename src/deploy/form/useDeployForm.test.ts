import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useDeployForm, type DeployForm } from './useDeployForm'

const asked = vi.hoisted(() => [] as ((reply: object) => void)[])
vi.mock('@/core/asking/askAgent', () => ({
  askAgent: () => new Promise(resolve => asked.push(resolve)),
}))

const scope = effectScope()
let form: DeployForm

beforeEach(() => {
  vi.useFakeTimers()
  asked.length = 0
  form = scope.run(() => useDeployForm('fra'))!
  form.selectTitle('dayz_pc')
})
afterEach(() => void vi.useRealTimers())

async function answer(place: number, reply: object) {
  asked[place]!(reply)
  await vi.advanceTimersByTimeAsync(0)
}
async function enter(id: string) {
  form.changeId(id)
  await vi.advanceTimersByTimeAsync(1_500)
}
const none = { status: 'ok', servers: [] }

it('an id that the agent could not be asked about is no good one until it answers', async () => {
  await enter(' chernarus ') // as it was pasted
  await answer(0, { status: 'error', error: 'expired', details: '' })
  expect([form.idCheck.value.state, form.isComplete.value]).toEqual(['failed', false])
  void form.checkId()
  await answer(1, none)
  expect(form.isComplete.value).toBe(true)
})

it('an answer counts only for what still stands in the form', async () => {
  await enter('chernarus')
  form.changeId('taken')
  await answer(0, none)
  expect(form.idCheck.value.state).toBe('checking')
  await vi.advanceTimersByTimeAsync(1_500)
  await answer(1, { status: 'ok', servers: [{ id: 'taken' }] })
  expect(form.idCheck.value.fault).toBe('duplicate')

  await enter('livonia')
  form.selectTitle('rust_pc')
  await answer(2, none)
  expect([form.id.value, form.idCheck.value.state, form.isComplete.value]).toEqual(['', undefined, false])
})

it('occupied ports can be overridden until the next change, ports that are none never', async () => {
  await enter('chernarus')
  await answer(0, none)
  form.changePort('query', 2302)
  expect(form.isComplete.value).toBe(false)
  await vi.advanceTimersByTimeAsync(1_000)
  await answer(1, none)
  expect(form.portCheck.value.fault).toBe('occupied')
  form.ignorePortWarnings()
  expect(form.isComplete.value).toBe(true)

  form.changePort('query', null)
  await vi.advanceTimersByTimeAsync(1_000)
  await answer(2, none)
  form.ignorePortWarnings()
  expect([form.portCheck.value.fault, form.isComplete.value]).toEqual(['invalid', false])
})

it('asking about the same id again leaves the ports that were typed', async () => {
  await enter('chernarus')
  await answer(0, none)
  form.changePort('rcon', 2399)
  void form.checkId()
  await answer(1, none)
  expect([form.ports.value.rcon, form.isComplete.value]).toEqual([2399, true])
  await enter('livonia')
  await answer(2, none)
  expect(form.ports.value.rcon).toBe(2305)
})

it('an id and a port that are changed right after each other are both checked', async () => {
  await enter('chernarus')
  await answer(0, none)
  form.changeId('livonia')
  form.changePort('game', 2400)
  await vi.advanceTimersByTimeAsync(1_000)
  await answer(1, none)
  expect(form.isComplete.value).toBe(false)
  await vi.advanceTimersByTimeAsync(500)
  await answer(2, { status: 'ok', servers: [{ id: 'dayz', process: { ports: { game: 2400 } } }] })
  expect(form.idCheck.value.state).toBe('done')
  expect(form.portCheck.value).toMatchObject({ fault: 'occupied', port: 2400 })
  expect(form.ports.value.game).toBe(2400)
})
