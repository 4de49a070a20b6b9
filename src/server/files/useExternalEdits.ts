import { computed, onScopeDispose, ref, shallowReactive } from 'vue'
import { createPool } from '@/core/asking/createPool'
import { reasonOf } from '@/core/asking/reasonOf'
import { holdWindow, useWindowGuard } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import { aboutServer } from '@/core/servers/about'
import { isWithin, movedPath, pathIn, separatorOf, type ListedEntry } from '@/core/servers/serverFiles'
import { useFeatureFlagsStore } from '@/core/stores/featureFlags'
import { useSettingsStore } from '@/core/stores/settings'
import { editAgentFile } from '@/core/transfers/downloads'
import { canEditExternally } from '@/viewers'
import { readKnownFacts } from './bringEdit'
import { listNow } from './fileQuestions'
import type { FileTreeNode } from './fileTree'
import { writeBack, type OpenedFile, type Surroundings } from './openedFile'

/** So many files of a folder are fetched at the same time. */
const AT_ONCE = 4
/** So many files are named in a message. */
const NAMED = 10

interface ExternalEditSession {
  /** The file or folder of the server that was opened. */
  root: string
  /** Its folder on this computer. */
  basePath: string
  /** By their paths on this computer. */
  files: Map<string, OpenedFile>
  /** Another program is just writing. */
  isWriting: boolean
}

type Screen = Omit<Surroundings, 'files'>

/** Server files that are open in programs of the desktop: what is saved there goes back to the server. */
export function useExternalEdits(screen: Screen) {
  const { agent, server } = screen
  const featureFlags = useFeatureFlagsStore()
  const settings = useSettingsStore()
  const separator = separatorOf(agent)

  const sessions = shallowReactive(new Map<string, ExternalEditSession>())
  /** What is being opened. */
  const mounting = ref<string>()
  let isLeft = false
  /** The operator may be elsewhere by then. */
  const tell = (notice: Parameters<typeof notify>[0]) =>
    notify({ about: aboutServer(agent, server), ...notice })
  const files = () => [...sessions.values()].flatMap(session => [...session.files.values()])
  const surroundings = { ...screen, files }

  useWindowGuard(
    () => [...sessions.values()].some(({ isWriting }) => isWriting) || files().some(({ edit }) => edit),
  )

  const isOffered = computed(
    () =>
      !!globalThis.desktopAPI &&
      featureFlags.isEnabled('desktop_native_files') &&
      settings.settings.serverManagement.enableOpenExternal !== false,
  )

  async function open(node: FileTreeNode, openWith = false) {
    if (!globalThis.desktopAPI || mounting.value !== undefined) return
    mounting.value = node.name
    try {
      await (node.children ? openFolder(node.path) : openFile(node, openWith))
    } catch (cause) {
      const text = isLeft ? `The tab was left before ${node.name} was open.` : (cause as Error).message
      tell({ type: 'error', title: 'External edit failed', text })
    } finally {
      mounting.value = undefined
    }
  }

  async function begin(root: string) {
    const id = crypto.randomUUID()
    const { basePath } = await desktopAPI!.prepareExternalEdit(id, null)
    if (isLeft) {
      await desktopAPI!.stopExternalEdit(id)
      throw new Error('Nobody would hear of changes')
    }
    const session: ExternalEditSession = { root, basePath, files: new Map(), isWriting: false }
    sessions.set(id, session)
    return { id, session }
  }

  async function openFile({ path, name }: FileTreeNode, openWith: boolean) {
    const { id, session } = await begin(path)
    const known = await readKnownFacts(agent, server, path)
    session.files.set(name, { place: [id, name], filepath: path, known })
    const outcome = await editAgentFile(
      agent,
      { server, filepath: path },
      { session: id, path: name, open: !openWith, openWith },
    )
    if (outcome.status === 'ok') {
      const title = `Opened ${name} externally. Changes will sync automatically.`
      return tell({ type: 'success', title })
    }
    await end(id)
    if (outcome.status === 'error') throw new Error(reasonOf(outcome))
  }

  /** What lies straight in the folder; one that lies in an open folder joins it. */
  async function openFolder(root: string) {
    const found = await listNow(agent, server, root, { expand: true })
    if (found.status !== 'ok')
      return tell({ type: 'error', title: 'Failed to load folder', text: reasonOf(found) })
    const listed = found.entries.filter(({ name, isFolder }) => !isFolder && canEditExternally(name))

    const above = [...sessions].find(([, session]) => isInside(root, session))
    const { id, session } = above ? { id: above[0], session: above[1] } : await begin(root)
    if (above) await writeBackRest(id, session)
    const inside = root
      .slice(session.root.length)
      .split(separator)
      .filter(name => name !== '')
    let written = 0
    const leftOut: string[] = []

    async function fetchFile({ name, facts }: ListedEntry) {
      const [filepath, path] = [pathIn(root, name, separator), [...inside, name].join('/')]
      const before = session.files.get(path)
      if (before?.edit) return // what the operator wrote stays
      const file: OpenedFile = before ?? { place: [id, path], filepath }
      session.files.set(path, file)
      const outcome = await editAgentFile(agent, { server, filepath }, { session: id, path })
      if (outcome.status === 'ok') {
        written++
        file.known = facts
        return
      }
      if (!before) session.files.delete(path)
      if (outcome.status === 'error') leftOut.push(`${name}: ${reasonOf(outcome)}`)
    }
    const inTurn = createPool(AT_ONCE)
    await Promise.all(listed.map(entry => inTurn(() => fetchFile(entry))))

    const opened = await desktopAPI!.openExternalEditSession(id)
    if (!opened.success) {
      if (!above) await end(id)
      throw new Error(opened.error)
    }
    tell({
      type: 'success',
      title: above
        ? `Backfilled ${written} files into existing mount.`
        : `Opened folder in file explorer. ${written} files synced.`,
    })
    if (leftOut.length) tell({ type: 'warning', title: 'Left out', text: leftOut.join('\n'), duration: 0 })
  }

  /** A session that was opened for a file has no room for others. */
  const isInside = (path: string, { root, files }: ExternalEditSession) =>
    ![...files.values()].some(({ filepath }) => filepath === root) && isWithin(path, root, separator)

  function noteEdit(session: ExternalEditSession | undefined, relativePath: string) {
    const file = session?.files.get(relativePath)
    if (file) file.edit = {}
    return file
  }

  /** Lets edits reach what has been renamed or moved. */
  function follow(from: string, to: string) {
    for (const session of sessions.values()) session.root = movedPath(session.root, from, to, separator)
    for (const file of files()) file.filepath = movedPath(file.filepath, from, to, separator)
  }

  /** What was saved in the last moment, and what the server didn't take before. */
  async function writeBackRest(id: string, session: ExternalEditSession) {
    for (const { relativePath } of await desktopAPI!.findUntoldEdits(id)) noteEdit(session, relativePath)
    const opened = [...session.files.values()]
    await Promise.all(opened.map(({ writing }) => writing))
    const rest = opened.filter(({ edit }) => edit && !edit.isDeclined)
    await Promise.all(rest.map(file => writeBack(file, surroundings)))
  }

  async function end(id: string) {
    const session = sessions.get(id)
    if (!session) return
    try {
      await writeBackRest(id, session)
      const { left } = await desktopAPI!.stopExternalEdit(id)
      const text = `Your copy stays in ${session.basePath}.`
      if (left.length) tell({ type: 'warning', title: 'Some edits are not on the server', text, duration: 0 })
    } catch (cause) {
      console.warn('[external-edit] Stop failed:', cause)
    }
    sessions.delete(id)
  }

  async function endAll() {
    for (const id of sessions.keys()) await end(id)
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

  return { isOffered, sessions, mounting, open, follow, endAll }
}
