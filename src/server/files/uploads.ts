import { reactive } from 'vue'
import { reasonOf } from '@/core/asking/reasonOf'
import { holdWindow } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import type { Failure } from '@/core/protocol/envelope'
import { baseName, folderOf, isSameName, separatorOf } from '@/core/servers/serverFiles'
import { percentOf } from '@/core/transfers/transfer'
import { uploadServerFile } from '@/core/transfers/uploads'
import type { DroppedItem } from './droppedFiles'
import type { Transfer } from './TransferList.vue'
import { listNow, makeFolder } from './fileQuestions'
import { describeUpload, foldersFor, planUpload } from './uploadPlan'

/** After so many failures in a row the rest isn't tried. */
const PATIENCE = 5

/** What is on its way, by agent and server. It goes on when the screen that began it is left. */
const running = reactive(new Map<string, Transfer[]>())
const keyOf = (agent: string, server: string) => `${agent}\n${server}`

export const uploadsTo = (agent: string, server: string): readonly Transfer[] | undefined =>
  running.get(keyOf(agent, server))

/** Puts files and folders into a folder of a server, one after the other, and tells how that ended. */
export async function upload(agent: string, server: string, folder: string, items: DroppedItem[]) {
  const key = keyOf(agent, server)
  if (running.has(key)) return notify({ type: 'warning', title: 'Upload already in progress' })
  if (!items.length) return console.log('No files to upload')
  try {
    await holdWindow(agent, run(key, { agent, server, folder, items }))
  } catch (cause) {
    notify({ type: 'error', title: 'Failed to upload files', text: (cause as Error).message })
  } finally {
    running.delete(key)
  }
}

interface Upload {
  agent: string
  server: string
  folder: string
  items: DroppedItem[]
}

async function run(key: string, { agent, server, folder, items }: Upload) {
  const separator = separatorOf(agent)
  const plan = planUpload(items, folder, separator)
  running.set(
    key,
    plan.map(({ path, file }) => {
      const name = baseName(path, separator)
      return { name: file ? name : `${name} (empty folder)`, isFolder: !file, state: 'pending' }
    }),
  )
  const transfers = running.get(key)!

  const missing = await makeFolders(agent, server, foldersFor(plan, folder, separator))
  let failuresInRow = 0
  let unsure: Failure | undefined
  for (const [place, { path, file }] of plan.entries()) {
    const transfer = transfers[place]!
    if (!file) transfer.state = missing.has(path) ? 'error' : 'completed'
    else if (failuresInRow >= PATIENCE) transfer.state = 'error'
    else {
      transfer.state = 'processing'
      const onProgress = (progress: Parameters<typeof percentOf>[0]) =>
        (transfer.progress = percentOf(progress))
      const outcome = await uploadServerFile(agent, { server, filepath: path }, file, { onProgress })
      transfer.state = outcome.status === 'ok' ? 'completed' : 'error'
      failuresInRow = outcome.status === 'ok' ? 0 : failuresInRow + 1
      if (outcome.status !== 'error') continue
      if (outcome.mayBeDone) unsure = outcome
      console.warn(`[Upload HTTP] ${path}:`, outcome.error, outcome.details)
    }
  }

  const count = (isFolder: boolean) =>
    transfers.filter(transfer => transfer.state === 'completed' && transfer.isFolder === isFolder).length
  const failed = transfers.filter(({ state }) => state === 'error').length
  const result = { files: count(false), folders: count(true), failed }
  const type = unsure ? 'warning' : failed ? 'error' : 'success'
  const duration = failed ? 0 : undefined // perhaps nobody is there to see it
  notify({ type, title: describeUpload(result, folder), text: unsure && reasonOf(unsure), duration })
}

/** Makes the folders that aren't there, and answers those that couldn't be made. */
async function makeFolders(agent: string, server: string, folders: string[]): Promise<Set<string>> {
  const separator = separatorOf(agent)
  const failed = new Set<string>()
  const made = new Set<string>()
  const listed = new Map<string, string[]>()

  /** Undefined when the agent doesn't say: a marker could then hit a file of that name. */
  async function isThere(path: string): Promise<boolean | undefined> {
    const parent = folderOf(path, separator)
    if (made.has(parent)) return false // it is new, so it holds nothing
    let names = listed.get(parent)
    if (!names) {
      const found = await listNow(agent, server, parent)
      if (found.status !== 'ok') return undefined
      names = found.entries.filter(({ isFolder }) => isFolder).map(({ name }) => name)
      listed.set(parent, names)
    }
    return names.some(name => isSameName(name, baseName(path, separator), separator))
  }

  for (const path of folders) {
    const isKnown = await isThere(path)
    if (isKnown) continue
    const reply = isKnown === false ? await makeFolder(agent, server, path, 60_000) : undefined
    if (reply?.status === 'ok') made.add(path)
    else {
      failed.add(path)
      console.warn(`Folder creation warning for ${path}:`, reply?.error ?? 'not listed')
    }
  }
  return failed
}
