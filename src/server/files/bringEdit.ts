import { reasonOf } from '@/core/asking/reasonOf'
import type { Failure } from '@/core/protocol/envelope'
import { readFileFacts } from '@/core/servers/fileFacts'
import type { FileFacts } from '@/core/servers/serverFiles'
import { translate } from '@/core/texts/texts'
import { uploadServerFile } from '@/core/transfers/uploads'

/** A file that another program edits, and the one on the server that it stands for. */
interface EditedCopy {
  agent: string
  server: string
  filepath: string
  /** Its session and its path on this computer. */
  place: [sessionId: string, relativePath: string]
  /** Size and time of the file on the server on which the edits stand. */
  known: FileFacts | undefined
}

/**
 * Brings an edited copy to the server, and says how many bytes that were. Nothing when the operator wants to keep what
 * somebody else has written there since. Throws when the server doesn't take it.
 */
export async function bringEdit(
  { agent, server, filepath, place, known }: EditedCopy,
  ask: (question: string) => Promise<boolean>,
): Promise<number | undefined> {
  const file = await desktopAPI!.readEditedFile(...place)
  try {
    if (!file.size) return 0 // an editor that is about to save empties its file first
    const facts = known && (await readFileFacts(agent, server, filepath))
    if (isFailure(facts)) throw new Error(reasonOf(facts))
    const isReplaced = known && facts && !isSameVersion(known, facts)
    if (isReplaced && !(await ask(`${filepath}\n\n${translate('specialized.fileView.changed_on_server')}`)))
      return undefined

    const outcome = await uploadServerFile(agent, { server, filepath }, file)
    if (outcome.status === 'error') {
      // Without an answer the agent may have taken it all the same.
      const now = known && (await readKnownFacts(agent, server, filepath))
      const hasArrived = now?.file_size === file.size && !(facts && isSameVersion(facts, now))
      if (!hasArrived) throw new Error(reasonOf(outcome))
    }
    await desktopAPI!.confirmEditSynced(...place)
    return file.size
  } finally {
    hostIpc!.releaseFile(file)
  }
}

/** What the agent says about a file, as far as it does. */
export async function readKnownFacts(agent: string, server: string, filepath: string) {
  const facts = await readFileFacts(agent, server, filepath)
  return isFailure(facts) ? undefined : facts
}

const isFailure = (found: FileFacts | Failure | undefined): found is Failure => !!found && 'status' in found

/** Agents may leave out either. */
function isSameVersion(one: FileFacts, other: FileFacts) {
  const isSame = (key: 'file_size' | 'modified') =>
    one[key] === undefined || other[key] === undefined || one[key] === other[key]
  return isSame('file_size') && isSame('modified')
}
