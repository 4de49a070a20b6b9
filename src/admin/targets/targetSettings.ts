import type { BackupTarget, BackupTargetSettings } from '@/core/protocol/backups'

/** A target as its fields edit it. Empty keys stand for those that the agent has. */
type TargetForm = Required<BackupTargetSettings>

export const targetForm = (target?: BackupTarget): TargetForm => ({
  mode: target?.mode || 'hostname',
  endpoint: target?.endpoint ?? '',
  bucket: target?.bucket ?? '',
  location: target?.location ?? '',
  access_key: '',
  secret_key: '',
})

/** Blanks are cut that came along with what was pasted, but not those that the agent has already. */
const entered = (text: string, stored?: string) => (text === stored ? text : text.trim())

/** What is sent for a new target or a check; empty fields count as those of the stored target. */
export function targetSettings(form: TargetForm, target?: BackupTarget): BackupTargetSettings {
  const of = (name: Exclude<keyof TargetForm, 'mode'>) =>
    entered(form[name], target?.[name]) || target?.[name] || ''
  const location = of('location')
  return {
    mode: form.mode,
    endpoint: of('endpoint'),
    bucket: of('bucket'),
    access_key: of('access_key'),
    secret_key: of('secret_key'),
    ...(location && { location }),
  }
}

export const isTargetComplete = ({ endpoint, bucket, access_key, secret_key }: BackupTargetSettings) =>
  !!(endpoint && bucket && access_key && secret_key)

/** Only what differs; keys only when they were typed. */
export function targetChanges(form: TargetForm, target: BackupTarget): Partial<BackupTargetSettings> {
  const names = ['mode', 'endpoint', 'bucket', 'location', 'access_key', 'secret_key'] as const
  return Object.fromEntries(
    names
      .map(name => [name, entered(form[name], target[name])] as const)
      .filter(([name, text]) => text !== (name.endsWith('_key') ? '' : (target[name] ?? ''))),
  )
}

/** The endpoint without what every address of its kind has. */
export const endpointHostLabel = (endpoint = '') =>
  // Without the look back, the search would begin anew at each of many slashes.
  endpoint.replace(/^https?:\/\//i, '').replace(/(?<!\/)\/+$/, '')

/** How the agent found the target lately, or just now. */
export function healthOf(status: BackupTarget['status']): {
  state: 'ok' | 'error' | 'unknown'
  error?: string
} {
  if (!status) return { state: 'unknown' }
  if (typeof status === 'string') return { state: status === 'ok' ? 'ok' : 'error' }
  const isWell = status.ok === true || status.status === 'ok'
  return { state: isWell ? 'ok' : 'error', error: status.error }
}
