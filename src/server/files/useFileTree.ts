import { onScopeDispose, ref, shallowRef } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useLatest } from '@/core/asking/useLatest'
import { notifyFailure } from '@/core/notifications/notifyFailure'
import type { Failure } from '@/core/protocol/envelope'
import { readListing, separatorOf, type ListedEntry } from '@/core/servers/serverFiles'
import { pause } from '@/core/values/time'
import { treeOf, withFolder, type FileTree } from './fileTree'

/** Before each try to read the tree; an agent may be busy or only just back. */
const WAITS_MS = [0, 0, 2_000, 4_000]

/** The files of a server: the top at once, then each of its folders by itself. */
export function useFileTree(agent: string, server: string) {
  const tree = shallowRef<FileTree>()
  const failure = shallowRef<Failure>()
  const isRefreshing = ref(false)
  const separator = separatorOf(agent)
  const begin = useLatest()
  const life = new AbortController()
  onScopeDispose(() => life.abort())
  /** Counts the trees that were read, so that a folder which comes late isn't put into the next one. */
  let generation = 0

  async function list(
    options: { root?: string; levels?: number },
    timeoutMs: number,
  ): Promise<{ status: 'ok'; entries: ListedEntry[] } | Failure> {
    const reply = await askAgent(agent, 'server_filetree', { server, ...options }, timeoutMs)
    if (reply.status !== 'ok') return reply
    return { status: 'ok', entries: readListing(reply.parameters, { root: options.root, separator }) }
  }

  async function load() {
    const isLatest = begin()
    failure.value = undefined
    let last: Failure | undefined

    for (const waitMs of WAITS_MS) {
      if (waitMs) await pause(waitMs, life.signal)
      if (!isLatest()) return
      const top = await list({ levels: 1 }, 5_000)
      if (!isLatest()) return
      if (top.status === 'ok') {
        show(top.entries)
        for (const { path, isFolder } of top.entries) if (isFolder) void loadFolder(path)
        return
      }

      console.warn('Incremental tree loading failed, falling back to full load:', top.error)
      const whole = await list({}, 60_000)
      if (!isLatest()) return
      if (whole.status === 'ok') return show(whole.entries)
      last = whole
    }
    failure.value = last
  }

  function show(entries: ListedEntry[]) {
    generation++
    tree.value = treeOf(entries)
  }

  async function loadFolder(path: string) {
    const mine = generation
    const change = (found: Parameters<typeof withFolder>[3]) =>
      (tree.value = withFolder(tree.value ?? [], path, separator, found))
    change({ state: 'loading' })
    const found = await list({ root: path }, 15_000)
    if (mine !== generation) return
    if (found.status !== 'ok') console.warn(`Failed to load directory ${path}:`, found.error)
    change(found.status === 'ok' ? found : { state: 'failed' })
  }

  /** Reads everything anew; what is shown stays meanwhile, and also when that fails. */
  async function refresh() {
    if (!tree.value) return load()
    const isLatest = begin()
    isRefreshing.value = true
    const found = await list({}, 15_000)
    if (!isLatest()) return
    isRefreshing.value = false
    if (found.status === 'ok') show(found.entries)
    else notifyFailure('errors.reload_failed', found)
  }

  void load()
  return { tree, failure, separator, isRefreshing, load, loadFolder, refresh }
}
