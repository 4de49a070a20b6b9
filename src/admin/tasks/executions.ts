import { formatMoment } from '@/core/texts/dates'
import type { TaskExecution } from '@/core/protocol/tasks'
import { writeExactJson } from '@/core/values/exactNumbers'
import { parseJson } from '@/core/values/parseJson'
import { generateUid } from '@/core/values/randomText'

/** A run of a task, whatever the agent calls its fields. */
export interface ExecutionRow {
  _uid: string
  taskId: string
  status: string
  time: string
  server?: string
  script?: string
  arguments: string[]
  stdout: string
  stderr: string
  details?: string
}

const SECONDS_BELOW = 1e12

/** A number of seconds or milliseconds, or the text of a date; what is none stays as it is. */
export function formatTs(value: unknown): string {
  if (!value) return '—'
  const number = Number(value)
  const time = typeof value === 'string' ? value : number < SECONDS_BELOW ? number * 1000 : number
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? String(value) : formatMoment(date)
}

/** Agents wrap these fields in JSON; empty ones say nothing. */
function parseJsonStr(text: unknown): object | undefined {
  const value = typeof text === 'string' ? parseJson(text) : text
  return typeof value === 'object' && value !== null && Object.keys(value).length ? value : undefined
}

export function executionRow(record: TaskExecution): ExecutionRow {
  const first = (...names: string[]) =>
    names.map(name => record[name]).find(value => value !== undefined && value !== null)
  const parameters = parseJsonStr(record.parameters)
  const details = parseJsonStr(record.details)
  return {
    _uid: generateUid(),
    taskId: String(first('task_id', 'taskId', 'task', 'id') ?? '—'),
    status: String(first('status', 'state', 'result') ?? '—'),
    time: formatTs(first('date', 'timestamp', 'started', 'time', 'created_at')),
    server: record.server_id,
    script: record.script_file,
    arguments: Array.isArray(parameters)
      ? parameters.map(String)
      : Object.entries(parameters ?? {}).map(([name, value]) => `${name}=${value}`),
    stdout: record.stdout?.trim() ?? '',
    stderr: record.stderr?.trim() ?? '',
    details: details && writeExactJson(details, '  '),
  }
}

export function statusTone(status: string) {
  if (/success/i.test(status)) return 'tone-ok'
  return /error|fail|timeout/i.test(status) ? 'tone-bad' : ''
}
