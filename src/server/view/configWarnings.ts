import type { GameConfigDocument } from '@/core/protocol/gameConfig'
import type { ServerRecord } from '@/core/protocol/servers'
import type { TextKey } from '@/core/texts/keys'
import { computeBackupPathCoverage } from '../backupPathCoverage'

export interface ConfigWarning {
  id: string
  messageKey: TextKey
  /** Where it can be put right. */
  action: 'settings' | 'configuration'
}

interface Facts {
  record: ServerRecord
  /** Only known for games whose configuration is looked at. */
  gameConfig?: GameConfigDocument | null
  supportsIntervalPaths: boolean
}

/** Settings that look switched on but do nothing, and an open door. */
export function findConfigWarnings({ record, gameConfig, supportsIntervalPaths }: Facts): ConfigWarning[] {
  const { backups } = record.process ?? {}
  const { log_storage } = record.environment ?? {}
  const uncovered = computeBackupPathCoverage(backups, supportsIntervalPaths)
  const warnings: (ConfigWarning | false)[] = [
    backups?.enabled === true &&
      backups.maximum_keep_time !== undefined &&
      Number(backups.maximum_keep_time) === 0 && {
        id: 'backup-keep-time-zero',
        messageKey: 'ServerViewBase.configWarnings.backupKeepTimeZero',
        action: 'settings',
      },
    uncovered.any && {
      id: 'backup-paths-empty',
      messageKey: pathsMessage(uncovered),
      action: 'settings',
    },
    log_storage?.enabled === true &&
      !log_storage.patterns?.length && {
        id: 'log-rotation-patterns-empty',
        messageKey: 'ServerViewBase.configWarnings.logRotationPatternsEmpty',
        action: 'settings',
      },
    !!gameConfig &&
      !gameConfig.passwordAdmin && {
        id: 'dayz-admin-password-empty',
        messageKey: 'ServerViewBase.configWarnings.dayzAdminPasswordEmpty',
        action: 'configuration',
      },
  ]
  return warnings.filter(warning => warning !== false)
}

function pathsMessage({ startup, scheduled }: { startup: boolean; scheduled: boolean }): TextKey {
  if (startup && !scheduled) return 'ServerViewBase.configWarnings.startupBackupPathsEmpty'
  if (scheduled && !startup) return 'ServerViewBase.configWarnings.scheduledBackupPathsEmpty'
  return 'ServerViewBase.configWarnings.backupPathsEmpty'
}
