import type { Ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { reasonOf } from '@/core/asking/reasonOf'
import { useLatest } from '@/core/asking/useLatest'
import { useReread } from '@/core/asking/useReread'
import { holdWindow } from '@/core/editing/leaveGuard'
import { notify as showNotice } from '@/core/notifications/notificationService'
import { tellFailure } from '@/core/notifications/notifyFailure'
import type { Failure } from '@/core/protocol/envelope'
import { aboutServer } from '@/core/servers/about'
import { findFileAfterLoss } from '@/core/servers/fileFacts'
import { holdWrites, isFileHeld, moveHeld, onFileWritten, tellFileWritten } from '@/core/servers/filesWritten'
import { keyOfServer } from '@/core/servers/keyOfServer'
import {
  baseName,
  folderOf,
  isSameName,
  isWithin,
  movedPath,
  pathIn,
  separatorOf,
} from '@/core/servers/serverFiles'
import { fetchAgentFile } from '@/core/transfers/downloads'
import { percentOf } from '@/core/transfers/transfer'
import { uploadServerFile } from '@/core/transfers/uploads'
import { toBase64 } from '@/core/values/base64'
import type ConfirmDialog from '@/frame/widgets/ConfirmDialog.vue'
import type InputDialog from '@/frame/widgets/InputDialog.vue'
import { copyNameOf, findNameFault, isPossibleName } from './fileNames'
import { listNow, makeFolder } from './fileQuestions'
import { withMovedNode, withNode, withoutNode, type FileTree, type FileTreeNode } from './fileTree'
import { isAwaited } from './uploads'

const ARCHIVE_MS = 5 * 60_000

interface Screen {
  agent: string
  server: string
  tree: Ref<FileTree | undefined>
  refresh: () => Promise<unknown>
  showWritten: (path: string) => void
  /** Reads the file that is shown again. */
  reread: () => unknown
  /** Hears of what has got another path. */
  follow: (from: string, to: string) => void
  /** The path of the file that is shown. */
  selected: Ref<string | undefined>
  input: Readonly<Ref<InstanceType<typeof InputDialog> | null>>
  confirm: Readonly<Ref<InstanceType<typeof ConfirmDialog> | null>>
}

/** What an operator does with the files of a server. The tree changes once the agent has done it. */
export function useFileOperations(screen: Screen) {
  const { agent, server, tree, selected, input, confirm } = screen
  const separator = () => separatorOf(agent)
  const isOpen = useLatest()()
  const refresh = useReread(`files\n${keyOfServer(agent, server)}`, screen.refresh)

  /** The operator may be elsewhere when the agent has answered. */
  const notify = (notice: Parameters<typeof showNotice>[0]) =>
    showNotice({ about: aboutServer(agent, server), ...notice })

  function fail(title: string, failure: Failure, reason?: string) {
    tellFailure(title, failure, { reason, about: aboutServer(agent, server) })
    if (failure.mayBeDone) void refresh()
  }

  function ask(question: string) {
    return confirm.value!.open(question)
  }

  async function askForName(
    kind: 'File' | 'Folder',
    text?: string,
    options?: { keepOpenOnConfirm: boolean },
  ) {
    const isFile = kind === 'File'
    input.value!.setMessage(text ? 'Enter copy file name:' : `Enter ${kind.toLowerCase()} name:`)
    input.value!.setPlaceholder(isFile && !text ? 'File name (e.g., myfile.txt)' : `${kind} name`)
    const name = await input.value!.open(text, options)
    const fault = name && findNameFault(name, kind)
    if (!fault) return name
    input.value?.close()
    notify({ type: 'error', title: `Invalid ${kind.toLowerCase()} name`, text: fault })
  }

  /** What has the name in a folder already. Tells when the agent doesn't say. */
  async function findNamesake(folder: string, name: string, itself?: string) {
    const found = await listNow(agent, server, folder)
    if (found.status !== 'ok') {
      fail('Failed to load folder', found)
      return found
    }
    const isSame = (one: string, other = '') => isSameName(one, other, separator())
    return found.entries.find(entry => !isSame(entry.path, itself) && isSame(entry.name, name))
  }

  /** Nothing is replaced unasked. */
  async function mayTakeName(folder: string, name: string, itself?: string) {
    const namesake = await findNamesake(folder, name, itself)
    if (!namesake) return true
    if ('status' in namesake) return false
    const fact = `"${name}" already exists`
    const mayReplace = await confirm.value?.open(`${fact}. Replace it?`, { mayInterrupt: true })
    if (!confirm.value) notify({ type: 'warning', title: fact }) // nobody is there to be asked
    return mayReplace === true
  }

  /** As long as an upload or a save has something to bring there, it stays as it is. */
  function mayChange(...paths: string[]) {
    if (!paths.some(path => isAwaited(agent, server, path) || isFileHeld(agent, server, path))) return true
    notify({ type: 'warning', title: 'Upload already in progress' })
    return false
  }

  function show(folder: string, node: Omit<FileTreeNode, 'path'>) {
    const path = pathIn(folder, node.name, separator())
    if (isOpen()) tree.value = withNode(tree.value ?? [], folder, separator(), { ...node, path })
    else void refresh() // the tab may have been opened again
    if (isSameName(path, selected.value ?? '', separator())) void screen.reread()
    if (!node.children) tellFileWritten({ agent, server, filepath: path })
  }

  /** What has another path now, in this window or another one, is followed wherever it is open. */
  function follow(from: string, to: string) {
    moveHeld(agent, server, from, to)
    const isReplaced = selected.value && isWithin(selected.value, to, separator())
    const place = { folder: folderOf(to, separator()), name: baseName(to, separator()) }
    tree.value = tree.value && withMovedNode(tree.value, from, place, separator())
    selected.value = selected.value && movedPath(selected.value, from, to, separator())
    screen.follow(from, to)
    if (isReplaced) void screen.reread()
  }

  onFileWritten({ agent, server }, (path, movedFrom) =>
    movedFrom ? follow(movedFrom, path) : screen.showWritten(path),
  )

  async function createFile(folder: string) {
    const name = await askForName('File')
    if (!name || !(await mayTakeName(folder, name))) return
    const filepath = pathIn(folder, name, separator())
    const reply = await askAgent(agent, 'write_file', { server, filepath, content: '' })
    if (reply.status !== 'ok') return fail('Failed to create file', reply)
    notify({ type: 'success', title: `File created "${name}"` })
    show(folder, { name })
  }

  async function createFolder(parent: string) {
    const name = await askForName('Folder')
    if (!name) return
    const title = `Failed to create folder "${name}"`
    const namesake = await findNamesake(parent, name)
    if (namesake && 'status' in namesake) return
    if (namesake) return notify({ type: 'error', title, text: `"${name}" already exists` })
    const reply = await makeFolder(agent, server, pathIn(parent, name, separator()))
    if (reply.status !== 'ok') return fail(title, reply)
    notify({ type: 'success', title: `Folder created "${name}"` })
    show(parent, { name, children: [] })
  }

  async function createScript(folder: string, name: string, text: string, about: string) {
    if (!(await mayTakeName(folder, name))) return
    const filepath = pathIn(folder, name, separator())
    const content = toBase64(new TextEncoder().encode(text))
    const reply = await askAgent(agent, 'write_file', { server, filepath, content })
    if (reply.status !== 'ok') return fail('Failed to create lifecycle hook', reply)
    notify({ type: 'success', title: `Lifecycle hook created: ${name}`, text: about })
    show(folder, { name })
  }

  async function remove({ path }: FileTreeNode) {
    if (!(await ask(`Delete ${path}?`)) || !mayChange(path)) return
    const reply = await askAgent(agent, 'delete_file', { server, filepath: path })
    if (reply.status !== 'ok') return fail('Failed to delete file', reply)
    notify({ type: 'success', title: 'File deleted' })
    tree.value = withoutNode(tree.value ?? [], path, separator())
    if (selected.value && isWithin(selected.value, path, separator())) selected.value = undefined
  }

  /** For a move whose answer was lost. */
  async function hasMoved(from: string, to: string) {
    const [before, now] = await Promise.all([from, to].map(path => findFileAfterLoss(agent, server, path)))
    return !before && !!now && 'path' in now
  }

  /** Gives something another folder or name. The file that is shown stays shown, with its edits. */
  async function relocate({ path }: FileTreeNode, folder: string, name: string, done: string) {
    const to = pathIn(folder, name, separator())
    if (!(await mayTakeName(folder, name, path)) || !mayChange(path, to)) return
    await holdWrites(agent, server, changePath(path, to, done))
  }

  async function changePath(path: string, to: string, done: string) {
    const reply = await askAgent(agent, 'move_file', { server, filepath: path, new_filepath: to })
    if (reply.status === 'ok') notify({ type: 'success', title: done })
    else {
      console.warn(`[mv] failed: sourcePath=${path}; targetPath=${to};`)
      tellFailure('Failed to mv entity', reply, { about: aboutServer(agent, server) })
      if (!reply.mayBeDone) return
      // Nothing is read at the old path before it is known whether it still is one.
      if (!(await hasMoved(path, to))) return refresh()
    }
    follow(path, to)
    tellFileWritten({ agent, server, filepath: to, movedFrom: path })
  }

  async function rename(node: FileTreeNode, name: string) {
    if (isPossibleName(name, separator()))
      return relocate(node, folderOf(node.path, separator()), name, 'File renamed')
    notify({ type: 'error', title: 'Invalid file name', text: `"${name}" is no name` })
  }

  const move = (node: FileTreeNode, folder: string) => relocate(node, folder, node.name, 'Moved')

  async function copy({ path, name }: FileTreeNode) {
    const folder = folderOf(path, separator())
    const life = new AbortController()
    // It comes while the operator thinks about the name.
    const fetching = fetchAgentFile(agent, { server, filepath: path }, { signal: life.signal })
    const copyName = await askForName('File', copyNameOf(name), { keepOpenOnConfirm: true })
    if (copyName) input.value?.showLoading('Copying file...')
    if (!copyName || !(await mayTakeName(folder, copyName))) {
      life.abort()
      input.value?.close()
      const late = await fetching
      if (late.status === 'ok') late.release()
      return
    }

    const source = await fetching
    if (source.status !== 'ok') {
      input.value?.close()
      if (source.status === 'error') fail('Failed to download file for copy', source)
      return
    }
    const filepath = pathIn(folder, copyName, separator())
    const onProgress = (progress: Parameters<typeof percentOf>[0]) =>
      input.value?.updateLoading('Copying...', percentOf(progress))
    const outcome = await holdWindow(
      agent,
      uploadServerFile(agent, { server, filepath }, source.content, { onProgress }),
    )
    source.release()
    input.value?.close()
    if (outcome.status === 'error') return fail('Failed to upload copied file', outcome)
    notify({ type: 'success', title: `File copied as "${copyName}"` })
    show(folder, { name: copyName })
  }

  async function createArchive({ path, name }: FileTreeNode) {
    const folder = folderOf(path, separator())
    const archive = `${name}.zip`
    if (!(await mayTakeName(folder, archive))) return
    const reply = await askAgent(agent, 'file_zip', { server, filepath: path }, ARCHIVE_MS)
    if (reply.status !== 'ok') return fail(`Failed to create ZIP archive: ${reasonOf(reply)}`, reply, '')
    notify({ type: 'success', title: `ZIP archive created: ${archive}` })
    show(folder, { name: archive })
  }

  async function unpackArchive({ path, name }: FileTreeNode) {
    const question = `Unzip "${name}" in-place? This will extract files to the current folder and may overwrite existing files.`
    if (!(await ask(question))) return
    const reply = await askAgent(agent, 'file_unzip', { server, filepath: path }, ARCHIVE_MS)
    if (reply.status !== 'ok') return fail(`Failed to unzip archive: ${reasonOf(reply)}`, reply, '')
    notify({ type: 'success', title: `Archive unzipped successfully: ${baseName(path, separator())}` })
    await refresh()
  }

  return {
    createFile,
    createFolder,
    createScript,
    remove,
    rename,
    move,
    copy,
    createArchive,
    unpackArchive,
  }
}
