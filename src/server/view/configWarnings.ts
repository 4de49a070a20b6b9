/*
 * Checks one server's saved settings, and its game's configuration where that was passed in, for
 * values that leave a feature without effect or a password empty. Each check stands in a list as
 * either a warning or `false`, and the `false` ones are filtered out at the end. The order of the
 * checks is therefore the order of the warnings.
 */
import type { GameConfigDocument } from '@/core/protocol/gameConfig'
import type { ServerRecord } from '@/core/protocol/servers'
import { savedProcess } from '@/core/servers/pendingValues'
import type { TextKey } from '@/core/texts/keys'
import { computeBackupPathCoverage } from '../backupPathCoverage'
import type { SoughtSetting } from '../serverTab'

interface ConfigWarning {
  id: string
  messageKey: TextKey
  /** The setting that puts it right; without one that is done in the game's configuration. */
  setting?: SoughtSetting
}

interface Facts {
  record: ServerRecord
  /** Only known for games whose configuration is looked at. */
  gameConfig?: GameConfigDocument | null
  /**
   * When false, the warning about paths points to `backupPaths` even if just the scheduled backups
   * lack them.
   */
  supportsIntervalPaths: boolean
}

/** Settings that look switched on but do nothing, and an open door. */
export function findConfigWarnings({ record, gameConfig, supportsIntervalPaths }: Facts): ConfigWarning[] {
  const { backups } = savedProcess(record)
  const { log_storage } = record.environment ?? {}
  const uncovered = computeBackupPathCoverage(backups, supportsIntervalPaths)
  // The `!!` turns a missing object into `false`, the one value that the filter below removes. An
  // absent `maximum_keep_time` becomes NaN and gives no warning, while 0 and '0' do.
  const warnings: (ConfigWarning | false)[] = [
    !!backups?.enabled &&
      Number(backups.maximum_keep_time ?? NaN) === 0 && {
        id: 'backup-keep-time-zero',
        messageKey: 'ServerViewBase.configWarnings.backupKeepTimeZero',
        setting: 'backupKeepTime',
      },
    uncovered.any && {
      id: 'backup-paths-empty',
      messageKey: pathsMessage(uncovered),
      setting:
        supportsIntervalPaths && uncovered.scheduled && !uncovered.startup
          ? 'scheduledBackupPaths'
          : 'backupPaths',
    },
    !!log_storage?.enabled &&
      !log_storage.patterns?.length && {
        id: 'log-rotation-patterns-empty',
        messageKey: 'ServerViewBase.configWarnings.logRotationPatternsEmpty',
        setting: 'logPatterns',
      },
    !!gameConfig &&
      !gameConfig.passwordAdmin && {
        id: 'dayz-admin-password-empty',
        messageKey: 'ServerViewBase.configWarnings.dayzAdminPasswordEmpty',
      },
  ]
  return warnings.filter(warning => warning !== false)
}

/**
 * Equal flags get the general message. The caller asks only when `uncovered.any` is set.
 */
function pathsMessage({ startup, scheduled }: { startup: boolean; scheduled: boolean }): TextKey {
  if (startup && !scheduled) return 'ServerViewBase.configWarnings.startupBackupPathsEmpty'
  if (scheduled && !startup) return 'ServerViewBase.configWarnings.scheduledBackupPathsEmpty'
  return 'ServerViewBase.configWarnings.backupPathsEmpty'
}
