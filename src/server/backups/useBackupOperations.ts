/*
 * Runs the operator's work on a server's backups: creating, deleting, restoring, downloading and
 * migrating. Most of it starts with a question in the confirm dialog, and a yes hands the inner
 * function to the shared `run` under the name of its kind. That function asks the agent, reports
 * the outcome as a notification and, except for a download, has the list read again. The state of
 * the work comes from `backupWorkOf` by agent and server and not from this call, so `current` and
 * `progress` must be set by the work itself.
 */
import type { Ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useReread } from '@/core/asking/useReread'
import { holdAgent } from '@/core/connections/agentWork'
import { holdWindow } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Failure } from '@/core/protocol/envelope'
import type { ServerRecord } from '@/core/protocol/servers'
import { aboutServer } from '@/core/servers/about'
import { backupWorkOf } from '@/core/servers/backupWork'
import { findHindrance, isInUse } from '@/core/power/inUse'
import { keyOfServer } from '@/core/servers/keyOfServer'
import { outlastWork } from '@/core/servers/outlastWork'
import type { TextKey } from '@/core/texts/keys'
import { useI18n } from '@/core/texts/texts'
import { saveAgentFile, saveAgentFiles } from '@/core/transfers/downloads'
import { MINUTE } from '@/core/values/time'
import type ConfirmDialog from '@/frame/widgets/ConfirmDialog.vue'
import { fileNamesOf, type BackupLine } from './backupRecord'

/**
 * What the tab lends to the operations: getters and refs, so that each use sees the present value
 * and not the one at setup.
 */
interface Screen {
  agent: string
  server: string
  isRunning: () => boolean
  /** The ids of the ticked backups. */
  selected: Ref<(string | number)[]>
  /**
   * Null while no dialog is mounted; `ask` relies on it being there.
   */
  confirm: Readonly<Ref<InstanceType<typeof ConfirmDialog> | null>>
  reload: () => Promise<void>
}

/** What the buttons call it. */
const acts = {
  creating: 'ServerBackups.buttons.create',
  deleting: 'ServerBackups.selection.delete',
  restoring: 'ServerBackups.table.restore',
  downloading: 'ServerBackups.download.button',
  migrating: 'ServerBackups.migration.button',
} as const

/** What an operator does with backups. It goes on when the tab is left, and the tab that is open then shows it. */
export function useBackupOperations({ agent, server, isRunning, selected, confirm, reload }: Screen) {
  const { t } = useI18n()
  const { busy, run, current, progress } = backupWorkOf(agent, server)
  // The key joins the kind of list with the server, so that lists of different servers have
  // different keys.
  const reread = useReread(`backups\n${keyOfServer(agent, server)}`, reload)

  function ask(key: TextKey, values?: Record<string, unknown>) {
    return confirm.value!.open(t(key, values))
  }
  // Looked up for each notice, not once at setup.
  const about = () => aboutServer(agent, server)
  const tell = (key: TextKey, values?: Record<string, unknown>) =>
    notify({ type: 'info', about: about(), title: t(key, values) })
  /** Stays until it is closed: by then the operator may be elsewhere. */
  const tellFailure = (key: TextKey, failure: Failure, values?: Record<string, unknown>) =>
    notifyFailure(key, failure, {
      names: values,
      about: about(),
      duration: 0,
      act: busy.value && acts[busy.value],
    })

  /** When the answer is lost, the agent still goes on: then the work is over once the agent is done with the server. */
  async function toItsEnd<Reply extends { status: 'ok' }>(asking: Promise<Reply | Failure>) {
    // The failure is still returned after the wait, so the caller reports it, but its rereading of
    // the list comes after the agent's work and can show what came of it.
    const reply = await asking
    if (reply.status === 'error' && reply.mayBeDone) await holdAgent(agent, outlastWork(agent, server))
    return reply
  }

  async function create() {
    const reply = await toItsEnd(askAgent(agent, 'create_backup', { server }, 10 * MINUTE))
    if (reply.status === 'ok') tell('ServerBackups.create.done')
    else tellFailure('ServerBackups.create.failed', reply)
    await reread() // without an answer only the list tells
  }

  async function removeSelected() {
    // Newest first, compared as numbers because texts would put "10" before "9". The new array
    // also keeps the loop in `remove` steady while `selected` shrinks.
    const ids = selected.value.map(String).sort((one, other) => Number(other) - Number(one))
    if (!ids.length || !(await ask('ServerBackups.delete.confirm', { count: ids.length }))) return
    await run('deleting', async () => {
      // The hold gets the promise of the deletions already under way and is awaited, so the list
      // is read after the last of them.
      await holdWindow(agent, remove(ids))
      await reread()
    })
  }

  // Deletes one backup after another and goes on after a failure. Lost answers are kept apart from
  // refusals: of five ids with three deleted, one refused and one unanswered, the first notice
  // tells of the lost answer and the second has deleted 3, failed 1 and total 5.
  async function remove(ids: readonly string[]) {
    let last: Failure | undefined
    let unsure: Failure | undefined
    let [deleted, failed] = [0, 0]
    for (const [place, id] of ids.entries()) {
      // Counts from one and is set before the request, so it names the backup in hand.
      progress.value = { current: place + 1, total: ids.length }
      const reply = await askAgent(agent, 'delete_backup', { server, backup_id: id }, MINUTE)
      if (reply.status === 'ok') {
        deleted++
        selected.value = selected.value.filter(other => other !== id)
      } else if (reply.mayBeDone) unsure = reply
      else {
        failed++
        last = reply
      }
    }
    if (unsure) tellFailure('ServerBackups.delete.partial', unsure)
    // Just the latest refusal is shown, with the counts standing for the others. Success is told
    // when nothing was refused, even beside a notice of a lost answer.
    if (last) tellFailure('ServerBackups.delete.partial', last, { deleted, total: ids.length, failed })
    else if (deleted) tell('ServerBackups.delete.deleted', { count: deleted })
  }

  const canRestore = (record: ServerRecord) =>
    record.state === 'server.stopped' && !isInUse(agent, server, record)

  async function restore({ id, record }: BackupLine) {
    current.value = id
    // Checked after the operator's yes, since the server may have been started while the question
    // was open.
    const hindrance = await findHindrance(agent, server, canRestore)
    if (hindrance) return tellFailure('ServerBackups.restore.failed', hindrance)
    // Takes the id from the record as the agent gave it, while `id` is its text form.
    const parameters = { server, backup_id: record.id }
    const reply = await toItsEnd(askAgent(agent, 'restore_backup', parameters, 10 * MINUTE))
    if (reply.status === 'ok') tell('ServerBackups.restore.done')
    else tellFailure('ServerBackups.restore.failed', reply)
    await reread()
  }

  // The agent answers with a list of tokens, one for each file, and the files are then fetched
  // with these.
  async function download({ id, record }: BackupLine) {
    current.value = id
    // The total is unknown until the tokens arrive; this also clears numbers left by earlier work.
    progress.value = { current: 0, total: 0 }
    const reply = await askAgent(agent, 'backup_download', { server, backup_id: id }, MINUTE)
    if (reply.status !== 'ok') return tellFailure('ServerBackups.download.failed', reply)
    const tokens = reply.parameters?.tokens ?? []
    if (!tokens.length)
      return notify({ type: 'error', about: about(), title: t('ServerBackups.download.empty') })

    // The number of tokens decides, not the entries of the record. Tokens and names are paired by
    // position, and a place without a usable path gets a made-up name, so `names[place]` exists
    // for each token.
    const names = fileNamesOf(record, tokens.length)
    const files = tokens.map((token, place) => ({ token, name: names[place]! }))
    const onFile = (place: number) => (progress.value = { current: place + 1, total: files.length })
    // Several files are saved together under one name for the set. A single file has no count of
    // its own, so `saved: 0` gives both outcomes the same shape, and its failure is told as a
    // whole one, not a partial one.
    const outcome =
      files.length > 1
        ? await saveAgentFiles(agent, files, `backup-${id}`, { onFile })
        : { saved: 0, ...(await saveAgentFile(agent, files[0]!, names[0]!)) }
    if (outcome.status === 'ok') tell('ServerBackups.download.done', { count: files.length })
    // An outcome that is neither ok nor an error ends here without a notice.
    if (outcome.status !== 'error') return
    const { saved } = outcome
    if (saved) tellFailure('ServerBackups.download.partial', outcome, { saved, total: files.length })
    else tellFailure('ServerBackups.download.failed', outcome)
  }

  async function migrate() {
    const reply = await toItsEnd(askAgent(agent, 'backup_migration', { server }, 10 * MINUTE))
    if (reply.status === 'ok') {
      // Counts that the agent leaves out are shown as 0.
      const { moved = 0, skipped = 0 } = reply.parameters ?? {}
      tell('ServerBackups.migration.done', { moved, skipped })
    } else tellFailure('ServerBackups.migration.failed', reply)
    await reread()
  }

  // Nothing is under way before its question has a yes: the whole page shows what is, and waits for it.
  return {
    busy,
    current,
    progress,
    async create() {
      // The question comes up just for a running server; for a stopped one the backup starts at
      // once.
      if (!isRunning() || (await ask('ServerBackups.create.confirm'))) await run('creating', create)
    },
    removeSelected,
    async restore(backup: BackupLine) {
      const isWanted = await ask('ServerBackups.restore.confirm', { id: backup.id })
      if (isWanted) await run('restoring', () => restore(backup))
    },
    // Needs no question, as it changes nothing on the server.
    download: (backup: BackupLine) => run('downloading', () => download(backup)),
    async migrate() {
      if (await ask('ServerBackups.migration.confirm')) await run('migrating', migrate)
    },
  }
}
