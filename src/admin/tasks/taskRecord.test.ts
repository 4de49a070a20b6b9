import { expect, it } from 'vitest'
import type { ScheduledTask, TaskOperation } from '@/core/protocol/tasks'
import {
  defaultOperationParams,
  mergeTasks,
  newTask,
  readTask,
  settingsOf,
  taskServerLabels,
} from './taskRecord'

const backup: TaskOperation = {
  code: 'backup.create',
  params: { keep: { type: 'int' }, compress: { type: 'bool' }, note: { type: 'string', default: 'x' } },
}

it('sends the parameters of an operation in their own types, and only those that it declares', () => {
  expect(defaultOperationParams(backup)).toEqual({ keep: 0, compress: false, note: 'x' })
  const draft = {
    ...newTask(),
    taskType: 'task.operation' as const,
    operation: 'backup.create',
    operationParams: { keep: '12abc', compress: 'yes', other: 1 },
  }
  expect(settingsOf(draft, [backup]).parameters).toEqual({ keep: 12, compress: true, note: '' })
  // The agent no longer lists it, or couldn't be asked.
  expect(settingsOf(draft, []).parameters).toEqual(draft.operationParams)
})

it.each<[string, ScheduledTask, object]>([
  [
    'a script whose arguments come as JSON text',
    { script_file: 'a.sh', server_id: '7', parameters: '["--keep","14"]', schedule_type: 'schedule.simple' },
    { file: 'a.sh', server: '7', parameters: ['--keep', '14'], schedule_type: 'schedule.simple' },
  ],
  [
    'an operation without a type',
    { operation: 'backup.create', parameters: '{"keep":3}', schedule_type: 'CRON', enabled: true },
    {
      task_type: 'task.operation',
      parameters: { keep: 3, compress: false, note: 'x' },
      schedule_type: 'schedule.cron',
      enabled: true,
    },
  ],
  [
    'broken parameters',
    { file: 'a.sh', parameters: '[--keep' },
    { task_type: 'task.script', parameters: [] },
  ],
])('writes back %s', (_, record, settings) => {
  expect(settingsOf(readTask(record, [backup]), [backup])).toMatchObject(settings)
})

it('takes a schedule only with its kind', () => {
  const base = { ...newTask(), schedule: '2026-03-03T07:00', file: 'a.sh' }
  const mine = { ...base, schedule: '2026-03-04T07:00' }
  const theirs = { ...base, schedule: '0 0 4 * * *', isRecurring: true, file: 'b.sh' }
  expect(mergeTasks({ base, mine, theirs })).toEqual({ ...mine, file: 'b.sh' })
  expect(mergeTasks({ base, mine: { ...base, enabled: false }, theirs })).toEqual({
    ...theirs,
    enabled: false,
  })
})

it.each([{ operation: 'server.restart' }, { operationParams: { command: 'shutdown' } }])(
  'does nothing to a server for which nobody has chosen it: %o',
  edit => {
    const params = { command: 'say hello' }
    const base = { ...newTask(), serverId: 'a', operation: 'rcon.command', operationParams: params }
    const theirs = { ...base, serverId: 'b', enabled: false }
    expect(mergeTasks({ base, mine: { ...base, ...edit }, theirs })).toEqual({
      ...base,
      ...edit,
      enabled: false,
    })
  },
)

it('keeps what others have entered for the same operation on the same server', () => {
  const task = (serverId: string, keep: number, compress: boolean) => ({
    ...newTask(),
    serverId,
    operationParams: { keep, compress },
  })
  const sides = { base: task('a', 7, true), mine: task('b', 7, false), theirs: task('b', 30, true) }
  expect(mergeTasks(sides)).toEqual(task('b', 30, false))
})

it('tells servers of one name apart', () => {
  const named = (id: string, human_readable: string) => ({
    id,
    environment: { metadata: { human_readable } },
  })
  const servers = [named('a', 'Chernarus'), named('b', 'Chernarus'), named('c', 'Livonia'), { id: 'd' }]
  expect([...taskServerLabels(servers).values()]).toEqual(['Chernarus (a)', 'Chernarus (b)', 'Livonia', 'd'])
})
