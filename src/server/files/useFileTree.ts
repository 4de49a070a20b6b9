import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { useLatest } from '@/core/asking/useLatest'
import { isPassing, useRepeats } from '@/core/asking/useRepeats'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Failure } from '@/core/protocol/envelope'
import { listFolder } from '@/core/servers/listFolder'
import { isWithin, separatorOf, type ListedEntry } from '@/core/servers/serverFiles'
import { pause } from '@/core/values/time'
import { findNode, loadingIn, treeOf, withFile, withFolder, type FileTree } from './fileTree'

/** Before each try to read the tree; an agent may be busy or only just back. */
const WAITS_MS = [0, 0, 2_000, 4_000]

interface Answer {
  status: 'ok'
  entries: ListedEntry[]
  /** Files that were written there since the question, which it may lack. */
  written: string[]
}

/** The files of a server: the top at once, then each of its folders by itself. */
export function useFileTree(agent: string, server: string) {
  const tree = shallowRef<FileTree>()
  /** Counts what others than this reading change in the tree. */
  let changes = 0
  /** Files that others have written, the latest at the end. */
  const written: string[] = []
  const failure = shallowRef<Failure>()
  const isRefreshing = ref(false)
  const separator = () => separatorOf(agent)
  const begin = useLatest()
  const repeats = useRepeats()
  const folderRepeats = useRepeats()
  /** Folders that are asked for again. */
  const unread = new Set<string>()
  /** Folders whose answer is awaited. */
  const asked = new Set<string>()
  const life = new AbortController()
  onScopeDispose(() => life.abort())
  /** Counts the trees that were read, so that a folder which comes late isn't put into the next one. */
  let generation = 0

  /**
   * Asks again if the subject of the question was changed meanwhile: the answer may be older than that. Written files
   * only come with the answer, since hundreds may follow each other.
   */
  async function ask(
    wanted: Parameters<typeof listFolder>[2],
    /** Undefined once it is gone. */
    subject: () => unknown,
    isAwaited: () => boolean,
  ): Promise<Answer | Failure> {
    for (;;) {
      const before = subject()
      const known = written.length
      const found = await listFolder(agent, server, wanted)
      if (found.status !== 'ok') return found
      if (![before, undefined].includes(subject()) && isAwaited()) continue
      const isThere = (path: string) => !wanted?.root || isWithin(path, wanted.root, separator())
      return { ...found, written: written.slice(known).filter(isThere) }
    }
  }

  const addFiles = (paths: string[]) =>
    (tree.value = tree.value && paths.reduce((all, path) => withFile(all, path, separator()), tree.value))

  /** A file that somebody has written may be new. In a folder that is being read it shows with the others. */
  function showWritten(path: string) {
    written.push(path)
    if (!loadingIn(tree.value ?? []).some(folder => isWithin(path, folder, separator()))) addFiles([path])
  }

  function load() {
    failure.value = undefined
    return read()
  }

  async function read() {
    const isLatest = begin()
    repeats.stop()
    let last: Failure | undefined

    for (const waitMs of WAITS_MS) {
      if (waitMs) await pause(waitMs, life.signal)
      if (!isLatest()) return
      const top = await ask({ levels: 1, timeoutMs: 5_000 }, () => changes, isLatest)
      if (!isLatest()) return
      if (top.status === 'ok') {
        show(top)
        for (const { path, isFolder } of top.entries) if (isFolder) void loadFolder(path)
        return
      }

      console.warn('Incremental tree loading failed, falling back to full load:', top.error)
      const whole = await ask({ timeoutMs: 60_000 }, () => changes, isLatest)
      if (!isLatest()) return
      if (whole.status === 'ok') return show(whole)
      last = whole
    }
    if (last) repeats.noteReply(last, read)
    failure.value = last
  }

  function show({ entries, written }: Answer) {
    repeats.noteReply({ status: 'ok' }, read)
    failure.value = undefined
    generation++
    folderRepeats.stop()
    unread.clear()
    asked.clear()
    tree.value = treeOf(entries)
    addFiles(written)
  }

  async function loadFolder(path: string) {
    const mine = generation
    unread.delete(path)
    const change = (found: Parameters<typeof withFolder>[3]) =>
      (tree.value = withFolder(tree.value ?? [], path, separator(), found))
    const folder = () => findNode(tree.value ?? [], path, separator())
    change({ state: 'loading' })
    asked.add(path)
    const found = await ask({ root: path, timeoutMs: 15_000 }, folder, () => mine === generation)
    if (mine !== generation) return
    asked.delete(path)
    if (!folder()) return loadMoved()
    change(found.status === 'ok' ? found : { state: 'failed' })
    if (found.status === 'ok') return addFiles(found.written)
    console.warn(`Failed to load directory ${path}:`, found.error)
    if (!isPassing(found)) return
    if (!unread.size) folderRepeats.noteReply(found, readUnread)
    unread.add(path)
  }

  /** A folder that got another path while it was read is still waiting there. */
  function loadMoved() {
    for (const path of loadingIn(tree.value ?? [])) if (!asked.has(path)) void loadFolder(path)
  }

  function readUnread() {
    const paths = [...unread]
    unread.clear()
    for (const path of paths) void loadFolder(path)
  }

  /** Reads everything anew; what is shown stays meanwhile, and also when that fails. */
  async function refresh() {
    if (!tree.value) return load()
    const isLatest = begin()
    if (!isLatest()) return // the tab was left
    repeats.stop()
    isRefreshing.value = true
    const found = await ask({ timeoutMs: 15_000 }, () => changes, isLatest)
    if (!isLatest()) return
    isRefreshing.value = false
    if (found.status === 'ok') show(found)
    else if (repeats.noteReply(found, refresh)) notifyFailure('errors.reload_failed', found)
  }

  void load()
  return {
    /** A change to a tree that wasn't read yet makes none: it would look as if nothing else were there. */
    tree: computed({
      get: () => tree.value,
      set(changed) {
        if (changed === tree.value) return
        changes++
        if (tree.value) tree.value = changed
      },
    }),
    failure,
    isRefreshing,
    load,
    loadFolder,
    refresh,
    showWritten,
  }
}
