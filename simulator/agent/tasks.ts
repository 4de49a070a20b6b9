/*
 * Keeps the scheduled tasks of an agent and the record of their runs. The handlers change
 * `agent.tasks` by id, and `runTask` plays the moment when a task is due: it acts, then adds an
 * execution that `query_task_executions` can return. No code here watches the schedule, so a run
 * happens when `runTask` is called.
 */
import { randomUUID } from 'node:crypto'
import type { ScheduledTask, TaskActions, TaskId, TaskOperation } from '@/core/protocol/tasks'
import type { ActionsOf } from './actions'
import type { SimulatedAgent } from './agent'
import { Refusal } from './refusal'
import { unixSeconds } from './server'

const operations: TaskOperation[] = [
  { code: 'server.restart', description: 'Restart a server', params: {} },
  {
    code: 'server.rcon',
    description: 'Send a command to the game',
    params: { command: { type: 'string', default: '', description: 'The command' } },
  },
  {
    code: 'backup.create',
    description: 'Back a server up',
    params: {
      keep: { type: 'int', default: 7, description: 'Days to keep it' },
      compress: { type: 'bool', default: true, description: 'Compress the files' },
    },
  },
]

export const taskActions: ActionsOf<TaskActions> = {
  /** Without the parameters, which only `task_info` tells. */
  tasks_list: (_, { agent }) => ({
    parameters: { tasks: agent.tasks.map(({ parameters: _, ...task }) => task) },
  }),

  task_info: ({ task_id }, { agent }) => ({ parameters: { task: find(agent, task_id) } }),

  task_create(settings, { agent }) {
    // Id and state come last, so they win over fields of the same name in the settings.
    agent.tasks.push({ ...settings, task_id: randomUUID(), state: 'scheduled' })
  },

  task_update({ task_id, ...settings }, { agent }) {
    const task = find(agent, task_id)
    // Replaces the task in its place in the list. Only id and state carry over; a setting that the
    // request leaves out is gone afterwards.
    agent.tasks[agent.tasks.indexOf(task)] = { ...settings, task_id, state: task.state }
  },

  task_delete({ task_id }, { agent }) {
    agent.tasks.splice(agent.tasks.indexOf(find(agent, task_id)), 1)
  },

  task_operations_list: () => ({ parameters: { operations } }),

  // Filters before it cuts, so `count` limits the matching runs. With runs of the tasks a, b, a
  // and a `count` of 2, asking for a gives both of its runs.
  query_task_executions: ({ count, task_id }, { agent }) => ({
    parameters: {
      executions: agent.taskExecutions
        .filter(execution => task_id === undefined || execution.task_id === task_id)
        .slice(0, count),
    },
  }),
}

/** What the agent does when the time of a task has come. */
export function runTask(agent: SimulatedAgent, id: TaskId) {
  const task = find(agent, id)
  // Only a restart touches a server; any other task just leaves its record.
  if (task.operation === 'server.restart') agent.server(task.server).restart()
  // Goes to the front, so that a query with a small `count` gets the latest runs.
  agent.taskExecutions.unshift({
    task_id: id,
    status: 'success',
    date: unixSeconds(new Date()),
    server_id: task.server,
    script_file: task.file,
    parameters: JSON.stringify(task.parameters ?? {}),
    details: '{}',
    stdout: `${task.file ?? task.operation} is done\n`,
    stderr: '',
  })
}

/**
 * Throws instead of returning undefined. The callers rely on that: `indexOf` would give -1 for an
 * unknown task, and `splice` would then remove the last one.
 */
function find(agent: SimulatedAgent, id: TaskId): ScheduledTask {
  const task = agent.tasks.find(task => task.task_id === id)
  if (!task) throw new Refusal('task-error', 'There is no such task')
  return task
}
