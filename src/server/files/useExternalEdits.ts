import { computed, onScopeDispose, ref, shallowReactive } from 'vue'
import type { ExternalEditChange } from '@/bridge/channels'
import { reasonOf } from '@/core/asking/reasonOf'
import { holdWindow, useWindowGuard } from '@/core/editing/leaveGuard'
import { notificationService, notify } from '@/core/notifications/notificationService'
import { baseName, pathIn, separatorOf, type FileFacts } from '@/core/servers/serverFiles'
import { useFeatureFlagsStore } from '@/core/stores/featureFlags'
import { useSettingsStore } from '@/core/stores/settings'
import { editAgentFile } from '@/core/transfers/downloads'
import { canEditExternally } from '@/viewers'
import { bringEdit, readKnownFacts } from './bringEdit'
import { listNow } from './fileQuestions'
import { movedPath, type FileTreeNode } from './fileTree'

/** So many files of a folder are fetched at the same time. */
const AT_ONCE = 4

interface ExternalEditSession {
  /** The file or folder of the server that was opened. */
  root: string
  /** From the path on this computer, with "/" between the names, to the path on the server. */
  pathMap: Map<string, string>
  /** Its folder on this computer. */
  basePath: string
  /** Edits that the server doesn't have yet, by the path on this computer. */
  unsynced: Map<string, UnsyncedEdit>
  /** Size and time of the file on the server on which the edits stand, by the path on this computer. */
  facts: Map<string, FileFacts | undefined>
  /** Another program is just writing. */
  isWriting: boolean
}

interface UnsyncedEdit {
  change: ExternalEditChange
  /** The operator wants to keep what somebody else has put on the server. */
  isDeclined?: boolean
}

interface Screen {
  agent: string
  server: string
  /** Asks the operator; nobody says yes when the screen has gone. */
  ask: (question: string) => Promise<boolean>
  /** Hears of each file that has gone back to the server. */
  hasWritten: () => unknown
}

/** Server files that are open in programs of the desktop: what is saved there goes back to the server. */
export function useExternalEdits({ agent, server, ask, hasWritten }: Screen) {
  const featureFlags = useFeatureFlagsStore()
  const settings = useSettingsStore()
  const separator = separatorOf(agent)

  const sessions = shallowReactive(new Map<string, ExternalEditSession>())
  /** What is being opened. */
  const mounting = ref<string>()
  /** Two saves of one file must not overtake each other. */
  const writing = new Map<string, Promise<void>>()
  /** Failures that still show, by path on the server. */
  const failures = new Map<string, number>()

  useWindowGuard(() => [...sessions.values()].some(({ isWriting, unsynced }) => isWriting || unsynced.size))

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
      notify({ type: 'error', title: 'External edit failed', text: (cause as Error).message })
    } finally {
      mounting.value = undefined
    }
  }

  async function begin(root: string) {
    const id = crypto.randomUUID()
    const { basePath } = await desktopAPI!.prepareExternalEdit(id, null)
    const session: ExternalEditSession = {
      ...{ root, basePath, isWriting: false },
      ...{ pathMap: new Map(), unsynced: new Map(), facts: new Map() },
    }
    sessions.set(id, session)
    return { id, session }
  }

  async function openFile({ path, name }: FileTreeNode, openWith: boolean) {
    const { id, session } = await begin(path)
    session.pathMap.set(name, path)
    session.facts.set(name, await readKnownFacts(agent, server, path))
    const outcome = await editAgentFile(
      agent,
      { server, filepath: path },
      { session: id, path: name, open: !openWith, openWith },
    )
    if (outcome.status === 'ok') {
      const title = `Opened ${name} externally. Changes will sync automatically.`
      return notify({ type: 'success', title })
    }
    await end(id)
    if (outcome.status === 'error') throw new Error(reasonOf(outcome))
  }

  /** What lies straight in the folder; one that lies in an open folder joins it. */
  async function openFolder(root: string) {
    const found = await listNow(agent, server, root, { expand: true })
    if (found.status !== 'ok')
      return notify({ type: 'error', title: 'Failed to load folder', text: reasonOf(found) })
    const files = found.entries.filter(({ name, isFolder }) => !isFolder && canEditExternally(name))

    const above = [...sessions].find(([, session]) => isWithin(root, session))
    const { id, session } = above ? { id: above[0], session: above[1] } : await begin(root)
    if (above) await writeBackRest(id, session)
    const inside = root
      .slice(session.root.length)
      .split(separator)
      .filter(name => name !== '')
    let written = 0
    const leftOut: string[] = []

    async function fetchNext(): Promise<void> {
      const file = files.shift()
      if (!file) return
      const { name, facts } = file
      const [filepath, path] = [pathIn(root, name, separator), [...inside, name].join('/')]
      if (session.unsynced.has(path)) return fetchNext() // what the operator wrote stays
      session.pathMap.set(path, filepath)
      const outcome = await editAgentFile(agent, { server, filepath }, { session: id, path })
      if (outcome.status === 'ok') {
        written++
        session.facts.set(path, facts)
      } else if (outcome.status === 'error') leftOut.push(`${name}: ${reasonOf(outcome)}`)
      return fetchNext()
    }
    await Promise.all(Array.from({ length: AT_ONCE }, fetchNext))

    const opened = await desktopAPI!.openExternalEditSession(id)
    if (!opened.success) {
      if (!above) await end(id)
      throw new Error(opened.error)
    }
    notify({
      type: 'success',
      title: above
        ? `Backfilled ${written} files into existing mount.`
        : `Opened folder in file explorer. ${written} files synced.`,
    })
    if (leftOut.length) notify({ type: 'warning', title: 'Left out', text: leftOut.join('\n'), duration: 0 })
  }

  /** A session that was opened for a file has no room for others. */
  const isWithin = (path: string, { root, pathMap }: ExternalEditSession) =>
    ![...pathMap.values()].includes(root) && (path === root || path.startsWith(root + separator))

  function takeChange(change: ExternalEditChange) {
    const session = sessions.get(change.sessionId)
    if (!session?.pathMap.has(change.relativePath)) return
    const edit = { change }
    session.unsynced.set(change.relativePath, edit)
    void writeBack(session, edit)
  }

  function writeBack(session: ExternalEditSession, edit: UnsyncedEdit) {
    const { relativePath } = edit.change
    const filepath = session.pathMap.get(relativePath)!
    const name = baseName(filepath, separator)
    const place: [string, string] = [edit.change.sessionId, relativePath]
    const write = async () => {
      await writing.get(filepath)
      if (session.unsynced.get(relativePath) !== edit) return // a later one has come
      hideFailure(filepath)
      try {
        const known = session.facts.get(relativePath)
        const size = await bringEdit({ agent, server, filepath, place, known }, ask)
        edit.isDeclined = size === undefined
        if (!edit.isDeclined && session.unsynced.get(relativePath) === edit)
          session.unsynced.delete(relativePath)
        if (!size) return
        notify({ type: 'success', title: `Synced ${name}` })
        void hasWritten()
        // With the size that was sent: somebody else may have written already.
        const facts = await readKnownFacts(agent, server, filepath)
        session.facts.set(relativePath, { ...facts, file_size: size })
      } catch (cause) {
        const text = `${name}: ${(cause as Error).message}`
        const notice = { type: 'error', title: 'Sync failed', text, duration: 0 }
        failures.set(filepath, notificationService.notify(notice))
      }
    }
    const written = write()
    writing.set(filepath, written)
    return written
  }

  function hideFailure(filepath: string) {
    const notice = failures.get(filepath)
    if (notice) notificationService.remove(notice)
  }

  /** Lets edits reach what has been renamed or moved. */
  function follow(from: string, to: string) {
    for (const session of sessions.values()) {
      session.root = movedPath(session.root, from, to, separator)
      for (const [path, filepath] of session.pathMap)
        session.pathMap.set(path, movedPath(filepath, from, to, separator))
    }
  }

  /** What was saved in the last moment, and what the server didn't take before. */
  async function writeBackRest(id: string, session: ExternalEditSession) {
    for (const change of await desktopAPI!.findUntoldEdits(id))
      session.unsynced.set(change.relativePath, { change })
    await Promise.all(writing.values())
    const rest = [...session.unsynced.values()].filter(({ isDeclined }) => !isDeclined)
    await Promise.all(rest.map(edit => writeBack(session, edit)))
  }

  async function end(id: string) {
    const session = sessions.get(id)!
    try {
      await writeBackRest(id, session)
      const { left } = await desktopAPI!.stopExternalEdit(id)
      const text = `Your copy stays in ${session.basePath}.`
      if (left.length)
        notify({ type: 'warning', title: 'Some edits are not on the server', text, duration: 0 })
    } catch (cause) {
      console.warn('[external-edit] Stop failed:', cause)
    }
    sessions.delete(id)
  }

  async function endAll() {
    for (const id of sessions.keys()) await end(id)
  }

  const stopListening = [
    globalThis.desktopAPI?.onExternalEditChanged(takeChange),
    globalThis.desktopAPI?.onExternalEditWriting(({ sessionId, isWriting }) => {
      const session = sessions.get(sessionId)
      if (session) session.isWriting = isWriting
    }),
  ]
  onScopeDispose(() => {
    void holdWindow(agent, endAll()).finally(() => stopListening.forEach(stop => stop?.()))
  })

  return { isOffered, sessions, mounting, open, follow, endAll }
}
