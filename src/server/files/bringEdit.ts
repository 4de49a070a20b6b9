import type { Failure } from '@/core/protocol/envelope'
import { findFileAfterLoss, readFileFacts } from '@/core/servers/fileFacts'
import { holdFile, untilMoved } from '@/core/servers/filesWritten'
import type { FileFacts } from '@/core/servers/serverFiles'
import { translate } from '@/core/texts/texts'
import { uploadServerFile } from '@/core/transfers/uploads'
import type { OpenedFile } from './openedFile'

/**
 * Brings what another program has saved to the server, and says how many bytes that were. It is declined when the
 * operator wants to keep what somebody else has written there since.
 */
export async function bringEdit(
  agent: string,
  server: string,
  file: OpenedFile,
  ask: (question: string) => Promise<boolean>,
): Promise<{ status: 'ok'; bytes: number } | { status: 'declined' } | Failure> {
  const { place, known } = file
  const copy = await desktopAPI!.readEditedFile(...place)
  try {
    const bytes = copy.size
    if (!bytes) return { status: 'ok', bytes } // an editor that is about to save empties its file first
    const before = known && (await readFileFacts(agent, server, file.filepath))
    if (isFailure(before)) return before
    const isForeign = before && !isSameVersion(known, before) && !file.unsureBytes?.includes(before.file_size)
    const question = `${file.filepath}\n\n${translate('specialized.fileView.changed_on_server')}`
    if (isForeign && !(await ask(question))) return { status: 'declined' }

    await untilMoved(agent, server)
    const { filepath } = file
    const outcome = await holdFile(
      { agent, server, filepath },
      uploadServerFile(agent, { server, filepath }, copy),
    )
    if (outcome.status === 'error') {
      if (!outcome.mayBeDone) return outcome
      file.unsureBytes = [...(file.unsureBytes ?? []), bytes]
      const found = await findFileAfterLoss(agent, server, file.filepath)
      const now = isFailure(found) ? undefined : found?.facts
      const hasArrived = known && now?.file_size === bytes && !(before && isSameVersion(before, now))
      if (!hasArrived) return outcome
    }
    file.unsureBytes = undefined
    await desktopAPI!.confirmEditSynced(...place)
    return { status: 'ok', bytes }
  } finally {
    hostIpc!.releaseFile(copy)
  }
}

/** What the agent says about a file, as far as it does. */
export async function readKnownFacts(agent: string, server: string, filepath: string) {
  const facts = await readFileFacts(agent, server, filepath)
  return isFailure(facts) ? undefined : facts
}

const isFailure = (found: object | undefined): found is Failure => !!found && 'status' in found

/** Agents may leave out either. */
function isSameVersion(one: FileFacts, other: FileFacts) {
  const isSame = (key: 'file_size' | 'modified') =>
    one[key] === undefined || other[key] === undefined || one[key] === other[key]
  return isSame('file_size') && isSame('modified')
}
