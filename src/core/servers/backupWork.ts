import { ref } from 'vue'
import { useBusy } from '../asking/useBusy'
import type { ServerId } from '../protocol/servers'
import { keyOfServer } from './keyOfServer'

type BackupAct = 'creating' | 'deleting' | 'restoring' | 'downloading' | 'migrating'

const openWork = () => ({
  ...useBusy<BackupAct>(),
  /** The id of the backup that is being restored or downloaded. */
  current: ref<string>(),
  /** In backups when they are deleted, in files when one is downloaded. */
  progress: ref({ current: 0, total: 0 }),
})

const works = new Map<string, ReturnType<typeof openWork>>()

/** What is being done with the backups of a server, one thing at a time. It goes on when its tab is left. */
export function backupWorkOf(agent: string, server: ServerId) {
  const key = keyOfServer(agent, server)
  const work = works.get(key) ?? openWork()
  works.set(key, work)
  return work
}

/** Its files are being replaced: until that is over, nothing else may touch or start it. */
export const isBeingRestored = (agent: string, server: ServerId) =>
  backupWorkOf(agent, server).busy.value === 'restoring'

/** Its files are being read into a backup: until that is over, nothing may replace or remove them. */
export const isBeingBackedUp = (agent: string, server: ServerId) =>
  backupWorkOf(agent, server).busy.value === 'creating'
