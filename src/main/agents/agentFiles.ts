/*
 * Answers the page's calls about agents' files by joining the transfers, the places chosen in the
 * save dialog and the external edits. To save, the page first has a place chosen and gets an id,
 * then passes that id with each download. A folder serves for many downloads, a single file for
 * one. Content meant for the page itself is written to a transfer path and handed over as a
 * `DiskFile`. Failed saves come back as replies, whereas the calls that give a `DiskFile` reject.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, rm, rmdir, writeFile } from 'node:fs/promises'
import { parse } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { AgentDownload, SaveFileReply } from '@/bridge/channels'
import type { AgentTransfers } from './agentTransfers'
import type { Answers } from '../channels'
import type { ExternalEdits } from './externalEdits'
import { DiskFile } from '../shell/diskFile'
import { resolveInside, toFileName } from '../shell/resolveInside'
import type { ChosenFile } from '../shell/shell'
import { MINUTE } from '../time'
import { toReply } from './transferReply'

interface AgentFilesOptions {
  downloads: AgentTransfers
  externalEdits: ExternalEdits
  /** A path in the folder of files that are on their way to the page. */
  transferPath(): Promise<string>
}

/** A place that nobody fills within this time was chosen in vain. */
const CHOSEN_MS = MINUTE

/**
 * A folder has no timer, as nothing exists on disk until the first save. A single file is held
 * open to be filled or dropped, so it has one.
 */
type Place = { folder: string } | { file: ChosenFile; waiting: NodeJS.Timeout }

/** Where files of agents go: to a place that the operator has chosen, to the page, or to another program. */
export function createAgentFiles({ downloads, externalEdits, transferPath }: AgentFilesOptions) {
  /** The page knows only their ids, so it can't write anywhere else. */
  const places = new Map<string, Place>()

  // Harmless to call twice or with an unknown id: the entry is removed before anything is awaited,
  // so a file is dropped once at the most.
  async function forget(id: string) {
    const place = places.get(id)
    places.delete(id)
    if (!place || 'folder' in place) return
    clearTimeout(place.waiting)
    await place.file.drop()
  }

  async function saveInto(folder: string, download: AgentDownload, name: string) {
    await mkdir(folder, { recursive: true })
    // Takes the name on disk before the transfer starts, so that downloads running side by side
    // can't pick the same one.
    const path = await reserveName(folder, name)
    try {
      await downloads.download(download, path, 0o666)
    } catch (cause) {
      await rm(path, { force: true })
      // `rmdir` removes nothing but an empty folder, so its failure is expected after earlier
      // saves.
      await rmdir(folder).catch(() => {}) // it holds what came before
      throw cause
    }
  }

  return {
    async 'choose-download-place'(from, suggestedName, isFolder) {
      const file = await from.saveFile(suggestedName)
      if (!file) return null
      const id = randomUUID()
      if (isFolder) {
        // Filling the chosen file with nothing is a way to learn its path.
        const path = await file.fill(target => pipeline([], target)) // the dialog knows only files
        if (!path) throw new Error('This browser is too old to save folders: it tells no path.')
        // The empty file has to go, or `mkdir` would later fail on a name that is already taken.
        await rm(path, { force: true })
        places.set(id, { folder: path })
      } else places.set(id, { file, waiting: setTimeout(() => forget(id), CHOSEN_MS).unref() })
      return id
    },

    async 'save-agent-file'(_from, download, placeId, name): Promise<SaveFileReply> {
      const place = places.get(placeId)
      if (!place) return { success: false, error: 'The place for the file is not known any more' }
      try {
        if ('folder' in place) await saveInto(place.folder, download, name)
        else {
          // Stopped before the transfer, because a timer that fires after a minute would drop the
          // file while a slow agent is still filling it.
          clearTimeout(place.waiting)
          // From here a second save with the same id is told that the place isn't known.
          places.delete(placeId)
          await place.file.fill(target => downloads.pass(download, target))
        }
        return { success: true }
      } catch (cause) {
        return toReply(cause)
      }
    },

    async 'take-agent-file'(_from, download) {
      const path = await transferPath()
      await downloads.download(download, path)
      return new DiskFile(path)
    },

    'edit-agent-file'(_from, download, sessionId, relativePath, options) {
      const cancel = () => downloads.cancel(download.id)
      const write = (path: string, sessionEnd: AbortSignal) => {
        // Ties the transfer to the editing session: when that ends, the download is canceled by
        // its id. The listener is taken off once the transfer is over, so a later end of the
        // session cancels nothing.
        sessionEnd.addEventListener('abort', cancel)
        return downloads
          .download(download, path)
          .finally(() => sessionEnd.removeEventListener('abort', cancel))
      }
      return externalEdits.add(sessionId, relativePath, write, options)
    },

    async 'read-edited-file'(_from, sessionId, relativePath) {
      const path = await transferPath()
      // The content goes to a path of its own, so what the page reads is apart from the file that
      // the other program may be writing.
      await externalEdits.take(sessionId, relativePath, path)
      return new DiskFile(path)
    },

    'confirm-edit-synced': (_from, sessionId, relativePath) =>
      externalEdits.confirmSynced(sessionId, relativePath),

    'find-untold-edits': (_from, sessionId) => externalEdits.findUntold(sessionId),

    'forget-download-place': (_from, id) => forget(id),

    'cancel-transfer': (_from, id) => downloads.cancel(id),
  } satisfies Partial<Answers>
}

/** Makes an empty file under the first free name, so that nothing in the folder is replaced. */
async function reserveName(folder: string, wanted: string): Promise<string> {
  const name = toFileName(wanted)
  // The number goes before the last extension: `world.zip` becomes `world (2).zip`, and `a.tar.gz`
  // becomes `a.tar (2).gz`.
  const { name: stem, ext } = parse(name)
  for (let number = 1; ; number++) {
    const path = resolveInside(folder, number === 1 ? name : `${stem} (${number})${ext}`)
    try {
      // `wx` fails if the file exists, which makes looking and creating a single step. Asking
      // first and writing afterwards would leave a gap for another download.
      await writeFile(path, '', { flag: 'wx' })
      return path
    } catch (cause) {
      // Just a taken name leads to the next number. Any other error, such as a missing permission,
      // would come back for each number and keep the loop going forever.
      if ((cause as NodeJS.ErrnoException).code !== 'EEXIST') throw cause
    }
  }
}
