import { effectScope, ref } from 'vue'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { newConnection, storeConnection } from '@/core/connections/registry'
import { answerRequest } from '@/core/connections/requests'
import { wsBus } from '@/core/connections/wsBus'
import { useAgentConsole } from './useAgentConsole'

const print = (agent: string, log: string) =>
  wsBus.emit('data', { agent, data: { action: 'stdout', parameters: { log } } })

// Frames are run at once, so the expectations needn't wait for one.
beforeAll(() => void vi.stubGlobal('requestAnimationFrame', (draw: () => void) => draw()))
afterAll(() => void vi.unstubAllGlobals())

it('keeps the last 10,000 lines of the current agent, and forgets them for the next one', () => {
  const scope = effectScope()
  const agent = ref('one')
  const { stdoutBuffer } = scope.run(() => useAgentConsole(agent))!

  for (let line = 1; line <= 10_001; line++) print('one', `line ${line}`)
  print('two', 'not current')
  expect(stdoutBuffer.value).toHaveLength(10_000)
  expect(stdoutBuffer.value[0]!.message).toBe('line 2')

  agent.value = 'two'
  // Switching alone clears nothing; the first line of the new agent does.
  expect(stdoutBuffer.value).toHaveLength(10_000)
  print('two', '12:00\tWARN\tdownloader\tDisk is full')
  // Three parts instead of four, so no level is read from it.
  print('two', 'a\tWARN\tb')
  expect(stdoutBuffer.value.map(({ logLevel }) => logLevel)).toEqual(['warn', null])
  scope.stop()
})

it('keeps what an agent answers from the lines of the next one', async () => {
  const scope = effectScope()
  const agent = ref('one')
  const { stdoutBuffer, sendTyped } = scope.run(() => useAgentConsole(agent))!
  const send = vi.fn<(text: string) => void>()
  const record = newConnection({ name: 'one', isConnected: true, websocket: { send } as never })
  storeConnection(record)

  const sending = sendTyped('{"action": "list_plugins"}')
  agent.value = 'two'
  print('two', 'ready')
  // Sends the request's own fields back, so that the answer can be matched to it.
  answerRequest(record, { ...JSON.parse(send.mock.lastCall![0]), status: 'ok' })
  // The request did succeed, so it counts as sent although its reply isn't shown.
  expect(await sending).toBe(true)
  expect(stdoutBuffer.value.map(({ message }) => message)).toEqual(['ready'])
  scope.stop()
})
