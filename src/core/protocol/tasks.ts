import type { NoParameters } from './envelope'

/** Some agents number their tasks, and know none by a text. */
export type TaskId = string | number

/** Something that the agent does by the clock. Agents differ in the names of some fields. */
export interface ScheduledTask {
  task_id?: TaskId
  id?: TaskId
  enabled?: boolean
  task_type?: 'task.script' | 'task.operation'
  /** Empty when the task belongs to no server. */
  server?: string
  server_id?: string
  operation?: string
  executor?: TaskExecutor
  file?: string
  script_file?: string
  /** Texts for a script, named values for an operation; or the JSON text of either. */
  parameters?: unknown
  /** Six cron fields, or a local time without a zone: YYYY-MM-DDTHH:MM. */
  schedule?: string
  schedule_type?: string
  state?: string
}

type TaskExecutor = 'cmd' | 'powershell' | 'bash' | 'python'

export interface TaskSettings {
  enabled: boolean
  schedule: string
  schedule_type: 'schedule.cron' | 'schedule.simple'
  task_type: 'task.script' | 'task.operation'
  server: string
  operation?: string
  executor?: TaskExecutor
  file?: string
  parameters?: string[] | Record<string, boolean | number | string>
}

export interface TaskOperation {
  code?: string
  description?: string
  params?: Record<string, { type?: string; default?: unknown; description?: string }>
}

export interface TaskExecution {
  task_id?: TaskId
  status?: string
  date?: number | string
  server_id?: string
  script_file?: string
  stdout?: string
  stderr?: string
  parameters?: string
  details?: string
  [member: string]: unknown
}

export interface TaskActions {
  tasks_list: {
    send: NoParameters
    reply: {
      parameters?: { tasks?: ScheduledTask[]; task_list?: ScheduledTask[]; items?: ScheduledTask[] }
    }
  }
  task_info: {
    send: { task_id: TaskId }
    reply: { parameters?: ScheduledTask | { task?: ScheduledTask } }
  }
  task_create: { send: TaskSettings; reply: unknown }
  task_update: { send: TaskSettings & { task_id: TaskId }; reply: unknown }
  task_delete: { send: { task_id: TaskId }; reply: unknown }
  task_operations_list: { send: NoParameters; reply: { parameters?: { operations?: TaskOperation[] } } }
  /** The list stands under one of several names. */
  query_task_executions: {
    send: { count: number; task_id?: TaskId }
    reply: {
      parameters?: Partial<
        Record<'executions' | 'execution' | 'items' | 'rows' | 'data', TaskExecution[] | undefined>
      >
    }
  }
}
