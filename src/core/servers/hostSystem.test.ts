import { beforeEach, expect, it, vi } from 'vitest'
import { askAgent } from '../asking/askAgent'
import { getConnection, newConnection, storeConnection } from '../connections/registry'
import { learnHostSystem } from './hostSystem'
import { separatorOf } from './serverFiles'

vi.mock('../asking/askAgent')
beforeEach(() => {
  vi.useFakeTimers()
  vi.mocked(askAgent).mockReset()
})

/** An agent on Windows that keeps this from a user with rights for one server, and answers after some seconds. */
function meet(name: string, delayMs: number, rights = ['*']) {
  storeConnection(newConnection({ name, isAuthenticated: true, server_permissions: { dayz: rights } }))
  vi.mocked(askAgent).mockImplementation(async () => {
    await new Promise(done => setTimeout(done, delayMs))
    return { status: 'ok', parameters: { filetree: { mods: { 'mods\\a.txt': true } } } }
  })
}

it('waits 10 s for what a listing tells, which counts later, too', async () => {
  meet('Late', 12_000)
  const learning = learnHostSystem('Late', 'dayz')
  await vi.advanceTimersByTimeAsync(10_000)
  await learning
  expect(separatorOf('Late')).toBe('/')
  await vi.advanceTimersByTimeAsync(2_000)
  expect(separatorOf('Late')).toBe('\\')
})

it('waits neither for what the user may not list, nor once the agent has described its host', async () => {
  meet('Closed', 0, ['server.view'])
  await learnHostSystem('Closed', 'dayz')
  expect(askAgent).not.toHaveBeenCalled()

  meet('Open', 5_000)
  const learning = learnHostSystem('Open', 'dayz')
  const systemInfo = { os: { family: 'windows', type: 'Server 2022' } }
  getConnection('Open')!.systemInfo = systemInfo
  await learning
  await vi.advanceTimersByTimeAsync(5_000)
  expect(getConnection('Open')!.systemInfo).toBe(systemInfo)
})
