import type { BackupTarget } from '@/core/protocol/backups'
import type { useI18n } from '@/core/texts/texts'

/** Where backups can go: "local", or a target of the agent without its keys. */
export type TargetChoice = Pick<BackupTarget, 'id' | 'type' | 'bucket' | 'endpoint'>

export function labelOfTarget(
  { id, type = 's3', bucket, endpoint }: TargetChoice,
  t: ReturnType<typeof useI18n>['t'],
) {
  if (id === 'local' || type === 'local') return t('ServerSettings.backups.localTarget')
  if (type === 'unknown') return t('ServerSettings.backups.unknownTarget', { id })
  const names = { type: type.toUpperCase(), bucket: bucket || id, endpoint }
  return endpoint ? t('ServerSettings.backups.remoteTargetLabel', names) : `${names.type} · ${names.bucket}`
}
