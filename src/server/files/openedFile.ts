import { reasonOf } from '@/core/asking/reasonOf'
import { notificationService, notify, READING_MS } from '@/core/notifications/notificationService'
import { aboutServer } from '@/core/servers/about'
import { baseName, isSameName, separatorOf, type FileFacts } from '@/core/servers/serverFiles'
import { failed } from '@/core/transfers/transfer'
import { bringEdit, readKnownFacts } from './bringEdit'

interface Edit {
  /** The operator wants to keep what somebody else has put on the server. */
  isDeclined?: boolean
}

/** A file of a server that is open in another program. One that was opened twice has two copies here. */
export interface OpenedFile {
  /** Its session, and its path on this computer with "/" between the names. */
  readonly place: readonly [sessionId: string, relativePath: string]
  /** On the server. It follows when the file is renamed there. */
  filepath: string
  /** Size and time of the file on the server on which the edits stand. */
  known?: FileFacts
  /** What was saved last, as long as the server doesn't have it. */
  edit?: Edit
  /** The sizes of what was sent since the last save that arrived, as far as nobody said whether it did. */
  unsureBytes?: (number | undefined)[]
  /** Ends when the last save has got where it can. */
  writing?: Promise<void>
  /** The message of a failure that still shows. */
  notice?: number
}

export interface Surroundings {
  agent: string
  server: string
  /** All that is open. */
  files: () => OpenedFile[]
  /** Asks the operator; nobody says yes when the screen has gone. */
  ask: (question: string) => Promise<boolean>
  /** Hears of each file that has gone back to the server. */
  hasWritten: (filepath: string) => unknown
}

/** Brings what another program has saved to the server, after the earlier saves of that file: none overtakes another. */
export function writeBack(file: OpenedFile, surroundings: Surroundings) {
  const edit = (file.edit ??= {})
  const separator = separatorOf(surroundings.agent)
  const isSame = ({ filepath }: OpenedFile) => isSameName(filepath, file.filepath, separator)
  const copies = surroundings.files().filter(isSame)
  const earlier = Promise.all(copies.map(({ writing }) => writing))
  file.writing = earlier.then(() => (file.edit === edit ? write(file, edit, surroundings) : undefined))
  return file.writing
}

async function write(file: OpenedFile, edit: Edit, { agent, server, ask, hasWritten }: Surroundings) {
  const about = aboutServer(agent, server)
  if (file.notice) notificationService.remove(file.notice)

  const outcome = await bringEdit(agent, server, file, ask).catch((cause: Error) => failed(cause.message))
  const name = baseName(file.filepath, separatorOf(agent))
  if (outcome.status === 'error') {
    const [type, title] = outcome.mayBeDone ? ['warning', 'Sync unanswered'] : ['error', 'Sync failed']
    const text = `${name}: ${reasonOf(outcome)}`
    file.notice = notificationService.notify({ type, about, title, text, duration: 0 })
    return
  }
  if (outcome.status === 'declined') {
    edit.isDeclined = true
    const title = `${name} is not saved on the server`
    return notify({ type: 'warning', about, title, duration: READING_MS })
  }
  if (file.edit === edit) file.edit = undefined
  if (!outcome.bytes) return
  notify({ type: 'success', about, title: `Synced ${name}` })
  void hasWritten(file.filepath)
  // With the size that was sent: somebody else may have written already.
  file.known = { ...(await readKnownFacts(agent, server, file.filepath)), file_size: outcome.bytes }
}
