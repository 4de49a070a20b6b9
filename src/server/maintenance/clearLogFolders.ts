/*
 * Lists the stored logs, deletes the folders among them and tells the operator how it went. The
 * window is held only while `removeAll` works, not during the first listing. Its count decides
 * between the messages for full and partial success, so it has to be right even where replies were
 * lost.
 */
import { askThroughLoss } from '@/core/asking/askThroughLoss'
import { holdWindow } from '@/core/editing/leaveGuard'
import { notify, type NotificationType } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import { aboutServer } from '@/core/servers/about'
import { listFolder } from '@/core/servers/listFolder'
import type { ListedEntry } from '@/core/servers/serverFiles'
import { translate } from '@/core/texts/texts'
import { MINUTE } from '@/core/values/time'

const listLogs = (agent: string, server: string) =>
  listFolder(agent, server, { root: 'log_storage', levels: 1, timeoutMs: 30_000 })

/** Removes the folders of stored logs one after the other; single files stay. */
export async function clearLogFolders(agent: string, server: string) {
  const about = aboutServer(agent, server)
  const tell = (type: NotificationType, title: string, duration?: number) =>
    notify({ type, about, title, duration })
  tell('info', translate('ServerMaintenance.messages.logsClearStarted', { server }))
  const listed = await listLogs(agent, server)
  if (listed.status !== 'ok')
    return notifyFailure('ServerMaintenance.messages.logsClearFailed', listed, {
      names: { server },
      about,
      duration: 0,
    })

  const folders = listed.entries.filter(({ isFolder }) => isFolder)
  if (!folders.length) return tell('info', translate('ServerMaintenance.messages.logsClearEmpty'))

  // `removeAll` has already started when `holdWindow` receives its promise.
  const deleted = await holdWindow(agent, removeAll(agent, server, folders))
  const failed = folders.length - deleted
  if (!failed) {
    const counted = { count: deleted, server }
    tell('success', translate('ServerMaintenance.messages.logsClearCompleted', counted))
  } else {
    const counted = { deleted, failed, server }
    // Duration 0 keeps the message on screen, as for the failed listing above.
    tell('warning', translate('ServerMaintenance.messages.logsClearPartial', counted), 0)
  }
}

/** Answers how many are gone. */
async function removeAll(agent: string, server: string, folders: ListedEntry[]) {
  let deleted = 0
  for (const { path } of folders) {
    const request = { server, filepath: path }
    const reply = await askThroughLoss(agent, 'delete_file', request, undefined, 10 * MINUTE)
    // A failed reply only leaves the count as it is; the next folder is still tried.
    if (reply.status === 'ok') deleted++
  }
  if (deleted === folders.length) return deleted
  // What wasn't answered, or was asked for again after a lost connection, may be gone all the same.
  const left = await listLogs(agent, server)
  // Without a usable list its empty set of paths would make every folder look gone, so the
  // confirmed count stands.
  if (left.status !== 'ok' || !left.wasListed) return deleted
  const paths = new Set(left.entries.map(({ path }) => path))
  // Three folders with two confirmed count as 3 if the new list has none of them. Folders that
  // came since don't matter, as only the first list is looked through.
  return folders.filter(({ path }) => !paths.has(path)).length
}
