import { reactive } from 'vue'
import { reasonOf } from '@/core/asking/reasonOf'
import { untilBack } from '@/core/asking/untilBack'
import { getConnection } from '@/core/connections/registry'
import { holdWindow } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import type { Failure } from '@/core/protocol/envelope'
import { aboutServer } from '@/core/servers/about'
import { keyOfServer } from '@/core/servers/keyOfServer'
import { baseName, folderOf, isSameName, isWithin, separatorOf } from '@/core/servers/serverFiles'
import { percentOf, type Outcome, type Progress } from '@/core/transfers/transfer'
import { uploadServerFile } from '@/core/transfers/uploads'
import { MINUTE, pause } from '@/core/values/time'
import type { DroppedItem } from './droppedFiles'
import type { Transfer } from './TransferList.vue'
import { listNow, makeFolder } from './fileQuestions'
import { describeUpload, foldersFor, planUpload } from './uploadPlan'

/** After so many failures in a row the rest isn't tried. */
const PATIENCE = 5
/** How long the agent may be away. */
const ABSENCE_MS = 5 * MINUTE
/** Of a lost connection the page may hear a moment after the transfer that went down with it. */
const NEWS_MS = 1_000

/** What is on its way, by agent and server. It goes on when the screen that began it is left. */
const running = reactive(new Map<string, (Transfer & { path: string })[]>())

export const uploadsTo = (agent: string, server: string): readonly Transfer[] | undefined =>
  running.get(keyOfServer(agent, server))

/** Whether something is still to come to a path, or below it: it would bring back what is taken away from there. */
export function isAwaited(agent: string, server: string, path: string) {
  const transfers = running.get(keyOfServer(agent, server)) ?? []
  const left = transfers.filter(({ state }) => state === 'pending' || state === 'processing')
  return left.some(transfer => isWithin(transfer.path, path, separatorOf(agent)))
}

/** Puts files and folders into a folder of a server, one after the other, and tells how that ended. */
export async function upload(agent: string, server: string, folder: string, items: DroppedItem[]) {
  const key = keyOfServer(agent, server)
  const about = aboutServer(agent, server)
  if (running.has(key)) return notify({ type: 'warning', about, title: 'Upload already in progress' })
  if (!items.length) return console.log('No files to upload')
  try {
    await holdWindow(agent, run(key, { agent, server, folder, items }))
  } catch (cause) {
    notify({ type: 'error', about, title: 'Failed to upload files', text: (cause as Error).message })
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

/** The last failure of each kind. */
type Failures = Partial<Record<'error' | 'unsure', Failure>>

async function run(key: string, { agent, server, folder, items }: Upload) {
  const separator = separatorOf(agent)
  const plan = planUpload(items, folder, separator)
  running.set(
    key,
    plan.map(({ path, file }) => {
      const name = baseName(path, separator)
      return { path, name: file ? name : `${name} (empty folder)`, isFolder: !file, state: 'pending' }
    }),
  )
  const transfers = running.get(key)!

  const throughLoss = waitThroughLoss(agent)
  const unmade = await makeFolders(agent, server, foldersFor(plan, folder, separator), throughLoss)
  const failures: Failures = {}
  let failuresInRow = 0
  for (const [place, { path, file }] of plan.entries()) {
    const transfer = transfers[place]!
    if (!file) transfer.state = endOf(path, unmade.get(path), failures)
    else if (failuresInRow >= PATIENCE) transfer.state = 'error'
    else {
      transfer.state = 'processing'
      const onProgress = (progress: Progress) => (transfer.progress = percentOf(progress))
      const outcome = await throughLoss(() =>
        uploadServerFile(agent, { server, filepath: path }, file, { onProgress }),
      )
      failuresInRow = outcome.status === 'ok' ? 0 : failuresInRow + 1
      transfer.state = endOf(path, outcome, failures)
    }
  }
  tellEnd(transfers, failures, folder, aboutServer(agent, server))
}

type ThroughLoss = <Reply extends { status: string }>(act: () => Promise<Reply>) => Promise<Reply>

/**
 * A lost connection only delays what is left: what went down with it is done once more, which harms no file. An agent that
 * has stayed away for too long isn't waited for again.
 */
function waitThroughLoss(agent: string): ThroughLoss {
  let patienceMs = ABSENCE_MS
  const wait = async () => {
    if (!(await untilBack(agent, patienceMs))) patienceMs = 0
  }

  return async act => {
    await wait()
    const socket = getConnection(agent)?.websocket
    const reply = await act()
    if (reply.status === 'ok' || !patienceMs) return reply
    await pause(NEWS_MS)
    if (getConnection(agent)?.websocket === socket) return reply
    await wait()
    return act()
  }
}

function endOf(path: string, outcome: Outcome | undefined, failures: Failures) {
  if (outcome?.status !== 'error') return 'completed'
  console.warn(`[Upload HTTP] ${path}:`, outcome.error, outcome.details)
  const end = outcome.mayBeDone ? 'unsure' : 'error'
  failures[end] = outcome
  return end
}

function tellEnd(transfers: Transfer[], { error, unsure }: Failures, folder: string, about: string) {
  const count = (state: Transfer['state'], isFolder: boolean) =>
    transfers.filter(transfer => transfer.state === state && transfer.isFolder === isFolder).length
  const result = {
    files: count('completed', false),
    folders: count('completed', true),
    failed: count('error', false) + count('error', true),
    unsure: count('unsure', false) + count('unsure', true),
  }
  const title = describeUpload(result, folder)
  const counted = title && `${result.unsure} of ${transfers.length} uploads: `
  const reasons = [error && reasonOf(error), unsure && counted + reasonOf(unsure)]
  notify({
    type: result.failed ? 'error' : unsure ? 'warning' : 'success',
    about,
    title,
    text: reasons.filter(Boolean).join('\n'),
    duration: result.failed || unsure ? 0 : undefined, // perhaps nobody is there to see it
  })
}

/** Makes the folders that aren't there, and says why others couldn't be made. */
async function makeFolders(
  agent: string,
  server: string,
  folders: string[],
  throughLoss: ThroughLoss,
): Promise<Map<string, Failure>> {
  const separator = separatorOf(agent)
  const unmade = new Map<string, Failure>()
  const made = new Set<string>()
  const listed = new Map<string, string[]>()

  /** Without the agent's word a marker could hit a file of that name. */
  async function isThere(path: string): Promise<boolean | Failure> {
    const parent = folderOf(path, separator)
    if (made.has(parent)) return false // it is new, so it holds nothing
    let names = listed.get(parent)
    if (!names) {
      const found = await throughLoss(() => listNow(agent, server, parent))
      if (found.status !== 'ok') return found
      names = found.entries.filter(({ isFolder }) => isFolder).map(({ name }) => name)
      listed.set(parent, names)
    }
    return names.some(name => isSameName(name, baseName(path, separator), separator))
  }

  for (const path of folders) {
    const known = await isThere(path)
    if (known === true) continue
    const reply = known === false ? await throughLoss(() => makeFolder(agent, server, path, 60_000)) : known
    if (reply.status === 'ok') made.add(path)
    else unmade.set(path, reply)
  }
  return unmade
}
