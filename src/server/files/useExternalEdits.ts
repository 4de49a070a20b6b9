import { computed, ref } from 'vue'
import { createPool } from '@/core/asking/createPool'
import { reasonOf } from '@/core/asking/reasonOf'
import { isWithin, pathIn, separatorOf, type ListedEntry } from '@/core/servers/serverFiles'
import { editAgentFile } from '@/core/transfers/downloads'
import { canEditExternally, isExternalEditingOffered } from '@/viewers'
import { readKnownFacts } from './bringEdit'
import { listNow } from './fileQuestions'
import type { FileTreeNode } from './fileTree'
import type { OpenedFile } from './openedFile'
import { useEditSessions, type EditSession } from './useEditSessions'

/** So many files of a folder are fetched at the same time. */
const AT_ONCE = 4

/** Opens server files in programs of the desktop: what is saved there goes back to the server. */
export function useExternalEdits(screen: Parameters<typeof useEditSessions>[0]) {
  const { agent, server } = screen
  const separator = () => separatorOf(agent)

  const { sessions, isLeft, tell, begin, follow, writeBackRest, end, endAll } = useEditSessions(screen)
  /** What is being opened. */
  const mounting = ref<string>()

  async function open(node: FileTreeNode, openWith = false) {
    if (!globalThis.desktopAPI || mounting.value !== undefined) return
    mounting.value = node.name
    try {
      await (node.children ? openFolder(node.path) : openFile(node, openWith))
    } catch (cause) {
      const { name, message } = cause as Error
      const text = isLeft() ? `The tab was left before ${node.name} was open.` : message
      const isUnmounted = !isLeft() && name === 'AbortError'
      if (!isUnmounted) tell({ type: 'error', title: 'External edit failed', text })
    } finally {
      mounting.value = undefined
    }
  }

  async function openFile({ path, name }: FileTreeNode, openWith: boolean) {
    const session = await begin(path)
    const { signal } = session.fetching
    const known = await readKnownFacts(agent, server, path)
    session.files.set(name, { place: [session.id, name], filepath: path, known })
    const outcome = await editAgentFile(
      agent,
      { server, filepath: path },
      { session: session.id, path: name, open: !openWith, openWith },
      { signal },
    )
    signal.throwIfAborted()
    if (outcome.status === 'ok') {
      const title = `Opened ${name} externally. Changes will sync automatically.`
      return tell({ type: 'success', title })
    }
    await end(session)
    if (outcome.status === 'error') throw new Error(reasonOf(outcome))
  }

  /** What lies straight in the folder; one that lies in an open folder joins it. */
  async function openFolder(root: string) {
    const found = await listNow(agent, server, root, { expand: true })
    if (found.status !== 'ok')
      return tell({ type: 'error', title: 'Failed to load folder', text: reasonOf(found) })
    const listed = found.entries.filter(({ name, isFolder }) => !isFolder && canEditExternally(name))

    const above = [...sessions.values()].find(session => isInside(root, session))
    if (above) await writeBackRest(above)
    const session = above ?? (await begin(root))
    const { signal } = session.fetching
    const inside = root
      .slice(session.root.length)
      .split(separator())
      .filter(name => name !== '')
    let written = 0
    const leftOut: string[] = []

    async function fetchFile({ name, facts }: ListedEntry) {
      const [filepath, path] = [pathIn(root, name, separator()), [...inside, name].join('/')]
      const before = session.files.get(path)
      if (signal.aborted) return
      if (before?.edit) return // what the operator wrote stays
      const file: OpenedFile = before ?? { place: [session.id, path], filepath }
      session.files.set(path, file)
      const place = { session: session.id, path }
      const outcome = await editAgentFile(agent, { server, filepath }, place, { signal })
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
    signal.throwIfAborted()

    const opened = await desktopAPI!.openExternalEditSession(session.id)
    if (!opened.success) {
      if (!above) await end(session)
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

  /** A session that was opened for a file has no room for others, and one that is ending takes none. */
  const isInside = (path: string, { root, files, fetching }: EditSession) =>
    !fetching.signal.aborted &&
    ![...files.values()].some(({ filepath }) => filepath === root) &&
    isWithin(path, root, separator())

  return { isOffered: computed(isExternalEditingOffered), sessions, mounting, open, follow, endAll }
}
