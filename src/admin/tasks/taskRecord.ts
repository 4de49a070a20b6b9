import { differingPaths, mergeEdits, type Sides } from '@/core/editing/differences'
import { getServerDisplayName } from '@/core/servers/serverNames'
import type { ServerRecord } from '@/core/protocol/servers'
import type { ScheduledTask, TaskOperation, TaskSettings } from '@/core/protocol/tasks'
import { isPlainObject } from '@/core/values/isPlainObject'
import { parseJson } from '@/core/values/parseJson'

type Parameter = boolean | number | string
type OperationParameters = Record<string, unknown>

/** A task as its fields edit it. */
export interface TaskDraft {
  enabled: boolean
  taskType: TaskSettings['task_type']
  serverId: string
  operation: string
  operationParams: OperationParameters
  executor: string
  file: string
  /** The arguments of a script. */
  parameters: string[]
  schedule: string
  isRecurring: boolean
}

export const newTask = (): TaskDraft => ({
  enabled: true,
  taskType: 'task.script',
  serverId: '',
  operation: '',
  operationParams: {},
  executor: 'bash',
  file: '',
  parameters: [],
  schedule: '',
  isRecurring: false,
})

/** As the agent takes it. */
export const sentIdOf = ({ task_id, id }: ScheduledTask) => task_id ?? id ?? ''
export const taskIdOf = (task: ScheduledTask) => String(sentIdOf(task))

const isRecurringType = (type: unknown) =>
  ['schedule.cron', 'cron', 'recurring'].includes(String(type ?? '').toLowerCase())

export const findTaskOperation = (operations: readonly TaskOperation[], code: string) =>
  operations.find(operation => operation.code === code)

const emptyValues: Record<string, Parameter> = { bool: false, int: 0 }

export const defaultOperationParams = (operation?: TaskOperation): OperationParameters =>
  Object.fromEntries(
    Object.entries(operation?.params ?? {}).map(([name, { type = '', default: value }]) => [
      name,
      value ?? emptyValues[type] ?? '',
    ]),
  )

/** Each parameter in its own type. Without a description of the operation they go back as they came. */
export function buildOperationParams(operation: TaskOperation | undefined, entered: OperationParameters) {
  if (!operation) return entered as Record<string, Parameter>
  return Object.fromEntries(
    Object.entries(operation.params ?? {}).map(([name, { type }]) => {
      const value = entered[name]
      if (type === 'bool') return [name, Boolean(value)]
      if (type === 'int') return [name, Number.parseInt(String(value), 10) || 0]
      return [name, String(value ?? '')]
    }),
  )
}

/** Agents differ in the names of some fields, and send the parameters as JSON text or as they are. */
export function readTask(record: ScheduledTask, operations: readonly TaskOperation[] = []): TaskDraft {
  const sent = record.parameters
  const parameters = typeof sent === 'string' ? parseJson(sent) : sent
  const operation = record.operation ?? ''
  const taskType = record.task_type || (operation ? 'task.operation' : 'task.script')
  return {
    enabled: Boolean(record.enabled),
    taskType,
    serverId: String(record.server || record.server_id || ''),
    operation,
    operationParams: {
      ...defaultOperationParams(findTaskOperation(operations, operation)),
      ...(isPlainObject(parameters) && parameters),
    },
    executor: record.executor ?? '',
    file: record.file || record.script_file || '',
    parameters: Array.isArray(parameters) ? parameters.map(String) : [],
    schedule: record.schedule ?? '',
    isRecurring: isRecurringType(record.schedule_type),
  }
}

export function settingsOf(draft: TaskDraft, operations: readonly TaskOperation[]): TaskSettings {
  const { enabled, taskType, serverId, operation, operationParams, executor, file, parameters } = draft
  const common = {
    enabled,
    schedule: draft.schedule,
    schedule_type: draft.isRecurring ? 'schedule.cron' : 'schedule.simple',
    task_type: taskType,
    server: serverId,
  } as const
  return taskType === 'task.operation'
    ? {
        ...common,
        operation,
        parameters: buildOperationParams(findTaskOperation(operations, operation), operationParams),
      }
    : {
        ...common,
        executor: executor as TaskSettings['executor'],
        file: file.trim(),
        parameters: parameters.filter(Boolean),
      }
}

const WHEN = ['enabled', 'schedule', 'isRecurring']
const AIMS = ['taskType', 'serverId', 'operation', 'executor', 'file'] as const

/**
 * What was edited of a task, on top of what it has become. Its schedule means nothing without the kind of it. Nor do
 * parameters mean the same elsewhere: they would do to a server what nobody has chosen for it.
 */
export function mergeTasks(sides: Sides<TaskDraft>): TaskDraft {
  const { base, mine, theirs } = sides
  const isPlannedHere = mine.schedule !== base.schedule || mine.isRecurring !== base.isRecurring
  const { schedule, isRecurring } = isPlannedHere ? mine : theirs
  const merged = mergeEdits(sides)
  const isEdited = (task: TaskDraft) => differingPaths(base, task).some(path => !WHEN.includes(path))
  const isElsewhere = AIMS.some(key => mine[key] !== theirs[key])
  const work = isElsewhere && isEdited(mine) && isEdited(theirs) ? mine : merged
  return { ...work, enabled: merged.enabled, schedule, isRecurring }
}

export const hasTarget = ({ taskType, serverId, operation, executor, file }: TaskDraft) =>
  taskType === 'task.operation' ? !!serverId && !!operation : !!file.trim() && !!executor

export const isComplete = (draft: TaskDraft) => hasTarget(draft) && !!draft.schedule.trim()

/** What each of the servers is called, by id: its name, and the id as well where another one has that name. */
export function taskServerLabels(servers: readonly ServerRecord[]): ReadonlyMap<string, string> {
  const names = servers.map(getServerDisplayName)
  const shared = new Set(names.filter((name, place) => names.indexOf(name) !== place))
  return new Map(
    servers.map(({ id }, place) => {
      const name = names[place]!
      return [String(id), shared.has(name) ? `${name} (${id})` : name]
    }),
  )
}
