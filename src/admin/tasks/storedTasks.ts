import { askAgent } from '@/core/asking/askAgent'
import { rememberSaves } from '@/core/editing/recentSaves'
import type { ScheduledTask, TaskSettings } from '@/core/protocol/tasks'
import { sentIdOf, taskIdOf } from './taskRecord'

/** The list tells less of a task than the task's own record, so each of them is corrected for itself. */
const saves = { list: rememberSaves<ScheduledTask>(), record: rememberSaves<ScheduledTask>() }
const keyOf = (agent: string, task: ScheduledTask) => `${agent}\n${taskIdOf(task)}`

/** A task as it was lately saved, where the agent still shows it as before. */
export function correctTask(agent: string, shownIn: keyof typeof saves, shown: ScheduledTask): ScheduledTask {
  const { server_id, script_file, ...others } = shown
  const task = { ...others, server: shown.server || server_id, file: shown.file || script_file }
  return saves[shownIn].correct(keyOf(agent, task), task)
}

/** Saves the settings of a task that was just asked for. */
export async function updateTask(agent: string, task: ScheduledTask, settings: TaskSettings) {
  const reply = await askAgent(agent, 'task_update', { task_id: sentIdOf(task), ...settings }, 30_000)
  if (reply.status === 'ok')
    for (const { add } of Object.values(saves)) add(keyOf(agent, task), task, { ...task, ...settings })
  return reply
}
