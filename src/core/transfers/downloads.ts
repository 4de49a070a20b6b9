import { translate } from '../texts/texts'
import type { AgentDownload, SaveFileReply } from '@/bridge/channels'
import { countTrailing, EDGE_BYTES, findWrapping } from '@/bridge/wrappedFile'
import { askAgent } from '../asking/askAgent'
import { holdWindow } from '../editing/leaveGuard'
import { getConnection, type AgentConnection } from '../connections/registry'
import type { Failure } from '../protocol/envelope'
import { useFeatureFlagsStore } from '../stores/featureFlags'
import { downloadAsFile } from './downloadAsFile'
import { requestTransfer } from './request'
import {
  canceled,
  failed,
  type AgentFile,
  type Canceled,
  type FetchedFile,
  type Outcome,
  type TransferOptions,
} from './transfer'

const TOKEN_MS = 30_000
/** A browser takes a file that it was handed by itself; nobody tells when it has it. */
const HANDED_OVER_MS = 10 * 60_000

type Redeemable = { status: 'ok'; connection: AgentConnection; token: string }

/** Every token serves once. */
async function getToken(agent: string, file: AgentFile): Promise<Redeemable | Failure> {
  const connection = getConnection(agent)
  if (!connection) return failed(translate('transfers.no_agent', { agent }))
  if ('token' in file) return { status: 'ok', connection, token: file.token }

  const reply = await askAgent(agent, 'file_download', file, TOKEN_MS)
  if (reply.status !== 'ok') return reply
  const token = reply.parameters?.token
  return token ? { status: 'ok', connection, token } : failed(translate('transfers.no_download_token'))
}

/** Lets the host redeem a token, and tells its progress meanwhile. */
async function throughHost<Reply>(
  { connection, token }: Redeemable,
  { signal, onProgress }: TransferOptions,
  ask: (download: AgentDownload) => Promise<Reply>,
): Promise<Reply | Canceled | Failure> {
  if (signal?.aborted) return canceled
  const { statusURL, username, password } = connection
  const id = crypto.randomUUID()
  const { cancelTransfer, onTransferProgress } = globalThis.desktopAPI!
  const cancel = () => cancelTransfer(id)
  const stopListening = onTransferProgress(({ id: moved, ...progress }) => {
    if (moved !== id) return
    // When it was told first, the host may not have begun yet.
    if (signal?.aborted) cancel()
    else onProgress?.(progress)
  })
  signal?.addEventListener('abort', cancel)
  try {
    return await ask({ id, statusURL, username, password, token })
  } catch (cause) {
    return signal?.aborted ? canceled : failed((cause as Error).message)
  } finally {
    signal?.removeEventListener('abort', cancel)
    stopListening()
  }
}

function outcomeOf(reply: SaveFileReply | Canceled | Failure): Outcome {
  if ('status' in reply) return reply
  if (reply.success) return { status: 'ok' }
  return 'canceled' in reply ? canceled : failed(reply.error)
}

/** Fetches a file for the page. Release it when it isn't needed any more. */
export async function fetchAgentFile(
  agent: string,
  file: AgentFile,
  options: TransferOptions = {},
): Promise<FetchedFile | Canceled | Failure> {
  const found = await getToken(agent, file)
  if (found.status !== 'ok') return found
  if (!globalThis.desktopAPI) return fetchInBrowser(found, options)
  const content = await throughHost(found, options, globalThis.desktopAPI.takeAgentFile)
  if (!(content instanceof File)) return content
  return { status: 'ok', content, release: () => globalThis.hostIpc!.releaseFile(content) }
}

async function fetchInBrowser(
  { connection, token }: Redeemable,
  options: TransferOptions,
): Promise<FetchedFile | Canceled | Failure> {
  const reply = await requestTransfer(connection, {
    ...options,
    path: '/download',
    body: JSON.stringify({ token }),
  })
  if (reply.status !== 'ok')
    return reply.status === 'error' && reply.details.startsWith('HTTP')
      ? failed(translate('transfers.download_failed', { error: reply.details }))
      : reply
  try {
    return { status: 'ok', content: await unwrap(reply.content, reply.type), release: () => {} }
  } catch (cause) {
    return failed((cause as Error).message)
  }
}

const bytesOf = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer())

/** Only the edges are read: what lies between them stays on the disk. */
async function unwrap(body: Blob, type: string): Promise<Blob> {
  const wrapping = findWrapping(type, await bytesOf(body.slice(0, EDGE_BYTES)))
  if (!wrapping) return body
  const tail = await bytesOf(body.slice(Math.max(wrapping.start, body.size - EDGE_BYTES)))
  return body.slice(wrapping.start, body.size - countTrailing(wrapping, tail))
}

/** Nothing where the browser decides; null when the operator has cancelled. */
async function choosePlace(name: string, isFolder: boolean): Promise<string | null | undefined | Failure> {
  if (!globalThis.desktopAPI || !useFeatureFlagsStore().isEnabled('desktop_native_files')) return undefined
  try {
    return await globalThis.desktopAPI.chooseDownloadPlace(name, isFolder)
  } catch (cause) {
    return failed((cause as Error).message)
  }
}

/** Saves a file where the operator says, or where the browser puts its downloads. */
export async function saveAgentFile(
  agent: string,
  file: AgentFile,
  name: string,
  options: TransferOptions = {},
): Promise<Outcome> {
  const place = await choosePlace(name, false)
  if (place === null) return canceled
  if (typeof place === 'object') return place
  // Before its last window closes, the browser asks by itself about what it is saving.
  return holdWindow(agent, saveAt(place, agent, file, name, options), { browserAsks: !!place })
}

interface SavingOfMany extends TransferOptions {
  /** Called before each file, with its place in the list. */
  onFile?(index: number): void
}

/**
 * Saves files one after the other in a new folder that the operator places, and ends with the first that fails. Also
 * tells how many are saved.
 */
export async function saveAgentFiles(
  agent: string,
  files: (AgentFile & { name: string })[],
  folderName: string,
  { onFile, ...options }: SavingOfMany = {},
): Promise<Outcome & { saved: number }> {
  const place = await choosePlace(folderName, true)
  if (place === null) return { ...canceled, saved: 0 }
  if (typeof place === 'object') return { ...place, saved: 0 }
  const save = async () => {
    for (const [saved, { name, ...file }] of files.entries()) {
      onFile?.(saved)
      const outcome = await saveAt(place, agent, file, name, options)
      if (outcome.status !== 'ok') return { ...outcome, saved }
    }
    return { status: 'ok' as const, saved: files.length }
  }
  return holdWindow(agent, save())
}

async function saveAt(
  place: string | undefined,
  agent: string,
  file: AgentFile,
  name: string,
  options: TransferOptions,
): Promise<Outcome> {
  if (place) {
    const found = await getToken(agent, file)
    if (found.status !== 'ok') {
      globalThis.desktopAPI!.forgetDownloadPlace(place)
      return found
    }
    return outcomeOf(
      await throughHost(found, options, download =>
        globalThis.desktopAPI!.saveAgentFile(download, place, name),
      ),
    )
  }
  const fetched = await fetchAgentFile(agent, file, options)
  if (fetched.status !== 'ok') return fetched
  downloadAsFile(fetched.content, name)
  setTimeout(fetched.release, HANDED_OVER_MS)
  return { status: 'ok' }
}

/** Puts a file into the folder of an external edit, which `prepareExternalEdit` has made, and opens it. Desktop only. */
export async function editAgentFile(
  agent: string,
  file: AgentFile,
  { session, path, ...opening }: { session: string; path: string; open?: boolean; openWith?: boolean },
  options: TransferOptions = {},
): Promise<Outcome> {
  const found = await getToken(agent, file)
  if (found.status !== 'ok') return found
  const { editAgentFile } = globalThis.desktopAPI!
  return outcomeOf(
    await throughHost(found, options, download => editAgentFile(download, session, path, opening)),
  )
}
