import { onScopeDispose, shallowReactive } from 'vue'
import { holdWindow, useWindowGuard } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import { aboutServer } from '@/core/servers/about'
import { movedPath, separatorOf } from '@/core/servers/serverFiles'
import { writeBack, type OpenedFile, type Surroundings } from './openedFile'

/** So many files are named in a message. */
const NAMED = 10

/** A file or a folder of the server that was opened in other programs. */
export interface EditSession {
  id: string
  /** Its path on the server. */
  root: string
  /** Its folder on this computer. */
  basePath: string
  /** By their paths on this computer. */
  files: Map<string, OpenedFile>
  /** Another program is just writing. */
  isWriting: boolean
  /** Ends what is still being fetched, before the session itself ends. */
  fetching: AbortController
}

/**
 * What is open in other programs. Whatever they save goes back to the server, until the tab is left or the operator ends
 * it.
 */
export function useEditSessions(screen: Omit<Surroundings, 'files'>) {
  const { agent, server } = screen
  const separator = () => separatorOf(agent)

  const sessions = shallowReactive(new Map<string, EditSession>())
  const files = () => [...sessions.values()].flatMap(session => [...session.files.values()])
  const surroundings = { ...screen, files }
  let isLeft = false
  /** The operator may be elsewhere by then. */
  const tell = (notice: Parameters<typeof notify>[0]) =>
    notify({ about: aboutServer(agent, server), ...notice })

  useWindowGuard(
    () => [...sessions.values()].some(({ isWriting }) => isWriting) || files().some(({ edit }) => edit),
  )

  async function begin(root: string) {
    const id = crypto.randomUUID()
    const { basePath } = await desktopAPI!.prepareExternalEdit(id, null)
    if (isLeft) {
      await desktopAPI!.stopExternalEdit(id)
      throw new Error('Nobody would hear of changes')
    }
    const fetching = new AbortController()
    const session: EditSession = { id, root, basePath, files: new Map(), isWriting: false, fetching }
    sessions.set(id, session)
    return session
  }

  function noteEdit(session: EditSession | undefined, relativePath: string) {
    const file = session?.files.get(relativePath)
    if (file) file.edit = {}
    return file
  }

  /** Lets edits reach what has been renamed or moved. */
  function follow(from: string, to: string) {
    for (const session of sessions.values()) session.root = movedPath(session.root, from, to, separator())
    for (const file of files()) file.filepath = movedPath(file.filepath, from, to, separator())
  }

  /** What was saved in the last moment, and what the server didn't take before. */
  async function writeBackRest(session: EditSession) {
    for (const { relativePath } of await desktopAPI!.findUntoldEdits(session.id))
      noteEdit(session, relativePath)
    const opened = [...session.files.values()]
    await Promise.all(opened.map(({ writing }) => writing))
    const rest = opened.filter(({ edit }) => edit && !edit.isDeclined)
    await Promise.all(rest.map(file => writeBack(file, surroundings)))
  }

  async function end(session: EditSession) {
    const { id, basePath } = session
    if (!sessions.has(id)) return
    try {
      await writeBackRest(session)
      const { left } = await desktopAPI!.stopExternalEdit(id)
      const text = `Your copy stays in ${basePath}.`
      if (left.length) tell({ type: 'warning', title: 'Some edits are not on the server', text, duration: 0 })
    } catch (cause) {
      console.warn('[external-edit] Stop failed:', cause)
    }
    sessions.delete(id)
  }

  async function endAll() {
    const open = [...sessions.values()]
    for (const { fetching } of open) fetching.abort()
    for (const session of open) await end(session)
  }

  /** Programs don't notice that what they save goes nowhere any more. */
  function tellEnd() {
    const paths = [...new Set(files().map(({ filepath }) => filepath))]
    if (!paths.length) return
    const more = paths.length > NAMED ? [`… and ${paths.length - NAMED} more`] : []
    const text = [...paths.slice(0, NAMED), ...more].join('\n')
    tell({ type: 'warning', title: 'Changes in other programs no longer sync', text, duration: 0 })
  }

  const stopListening = [
    globalThis.desktopAPI?.onExternalEditChanged(({ sessionId, relativePath }) => {
      const file = noteEdit(sessions.get(sessionId), relativePath)
      if (file) void writeBack(file, surroundings)
    }),
    globalThis.desktopAPI?.onExternalEditWriting(({ sessionId, isWriting }) => {
      const session = sessions.get(sessionId)
      if (session) session.isWriting = isWriting
    }),
  ]
  onScopeDispose(() => {
    isLeft = true
    tellEnd()
    void holdWindow(agent, endAll()).finally(() => stopListening.forEach(stop => stop?.()))
  })

  return { sessions, isLeft: () => isLeft, tell, begin, follow, writeBackRest, end, endAll }
}
