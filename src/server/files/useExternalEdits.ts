import { computed, onScopeDispose, ref, shallowReactive } from 'vue'
import type { ExternalEditChange } from '@/bridge/channels'
import { reasonOf } from '@/core/asking/reasonOf'
import { holdWindow } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import { baseName, pathIn, separatorOf } from '@/core/servers/serverFiles'
import { useFeatureFlagsStore } from '@/core/stores/featureFlags'
import { useSettingsStore } from '@/core/stores/settings'
import { editAgentFile } from '@/core/transfers/downloads'
import { uploadServerFile } from '@/core/transfers/uploads'
import { canEditExternally } from '@/viewers'
import { listFolder } from './fileQuestions'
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
  /** The last change of each file that the server didn't take, by its path on this computer. */
  unsynced: Map<string, ExternalEditChange>
}

/**
 * Server files that are open in programs of the desktop: what is saved there goes back to the server, and `hasWritten`
 * hears of it.
 */
export function useExternalEdits(agent: string, server: string, hasWritten: () => unknown) {
  const featureFlags = useFeatureFlagsStore()
  const settings = useSettingsStore()
  const separator = separatorOf(agent)

  const sessions = shallowReactive(new Map<string, ExternalEditSession>())
  /** What is being opened. */
  const mounting = ref<string>()
  /** Two saves of one file must not overtake each other. */
  const writing = new Map<string, Promise<void>>()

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
    const session: ExternalEditSession = { root, basePath, pathMap: new Map(), unsynced: new Map() }
    sessions.set(id, session)
    return { id, session }
  }

  async function openFile({ path, name }: FileTreeNode, openWith: boolean) {
    const { id, session } = await begin(path)
    session.pathMap.set(name, path)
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
    const found = await listFolder(agent, server, root)
    if (found.status !== 'ok')
      return notify({ type: 'error', title: 'Failed to load folder', text: reasonOf(found) })
    const names = found.entries
      .filter(({ name, isFolder }) => !isFolder && canEditExternally(name))
      .map(({ name }) => name)

    const above = [...sessions].find(([, session]) => isWithin(root, session))
    const { id, session } = above ? { id: above[0], session: above[1] } : await begin(root)
    if (above) await writeBackRest(id, session)
    const inside = root
      .slice(session.root.length)
      .split(separator)
      .filter(name => name !== '')
    let written = 0

    async function fetchNext(): Promise<void> {
      const name = names.shift()
      if (name === undefined) return
      const [filepath, path] = [pathIn(root, name, separator), [...inside, name].join('/')]
      if (session.unsynced.has(path)) return fetchNext() // what the operator wrote stays
      session.pathMap.set(path, filepath)
      const outcome = await editAgentFile(agent, { server, filepath }, { session: id, path })
      if (outcome.status === 'ok') written++
      else console.warn('[external-edit] Failed to download:', filepath, outcome)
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
  }

  /** A session that was opened for a file has no room for others. */
  const isWithin = (path: string, { root, pathMap }: ExternalEditSession) =>
    ![...pathMap.values()].includes(root) && (path === root || path.startsWith(root + separator))

  function writeBack(change: ExternalEditChange) {
    const { sessionId, relativePath, sizeBytes } = change
    const session = sessions.get(sessionId)
    const filepath = session?.pathMap.get(relativePath)
    // An editor that is about to save empties its file first.
    if (!filepath || !sizeBytes) return undefined
    const write = async () => {
      await writing.get(filepath)
      const name = baseName(filepath, separator)
      try {
        const file = await desktopAPI!.readEditedFile(sessionId, relativePath)
        if (!file.size) return hostIpc!.releaseFile(file) // it is just being saved again
        const outcome = await uploadServerFile(agent, { server, filepath }, file)
        hostIpc!.releaseFile(file)
        if (outcome.status === 'error') throw new Error(reasonOf(outcome))
        session!.unsynced.delete(relativePath)
        notify({ type: 'success', title: `Synced ${name}` })
        void hasWritten()
      } catch (cause) {
        session!.unsynced.set(relativePath, change)
        notify({ type: 'error', title: 'Sync failed', text: `${name}: ${(cause as Error).message}` })
      }
    }
    const written = holdWindow(write())
    writing.set(filepath, written)
    return written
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
  async function writeBackRest(id: string, { unsynced }: ExternalEditSession) {
    const untold = await desktopAPI!.findUntoldEdits(id)
    const rest = new Map([...unsynced, ...untold.map(change => [change.relativePath, change] as const)])
    await Promise.all([...rest.values()].map(writeBack))
    await Promise.all(writing.values())
  }

  async function end(id: string) {
    const session = sessions.get(id)!
    try {
      await writeBackRest(id, session)
      if (session.unsynced.size) {
        // Its folder holds the only copy.
        const text = `Your copy stays in ${session.basePath} until the manager is closed.`
        notify({ type: 'warning', title: 'Some edits are not on the server', text })
      } else await desktopAPI!.stopExternalEdit(id)
    } catch (cause) {
      console.warn('[external-edit] Stop failed:', cause)
    }
    sessions.delete(id)
  }

  async function endAll() {
    for (const id of sessions.keys()) await end(id)
  }

  const stopListening = globalThis.desktopAPI?.onExternalEditChanged(change => void writeBack(change))
  onScopeDispose(() => {
    void holdWindow(endAll()).finally(stopListening)
  })

  return { isOffered, sessions, mounting, open, follow, endAll }
}
