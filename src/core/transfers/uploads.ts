import { translate } from '../texts/texts'
import { askAgent } from '../asking/askAgent'
import { getConnection } from '../connections/registry'
import type { ServerId } from '../protocol/servers'
import { tellFileWritten } from '../servers/filesWritten'
import { baseName, separatorOf } from '../servers/serverFiles'
import { requestTransfer } from './request'
import { canceled, failed, type Outcome, type TransferOptions } from './transfer'

const TOKEN_MS = 30_000
/** The browser copies larger contents several times when they lie in memory. */
const LARGE_BYTES = 1024 * 1024

/**
 * Puts a file into a server's folder, in place of one that may lie there. Files from the disk go out as they are, whatever
 * their size. The upload goes on when the screen that began it is left.
 */
export async function uploadServerFile(
  agent: string,
  { server, filepath }: { server: ServerId; filepath: string },
  content: Blob,
  options: TransferOptions = {},
): Promise<Outcome> {
  const reply = await askAgent(agent, 'file_upload', { server, filepath }, TOKEN_MS)
  if (reply.status !== 'ok') return reply
  const token = reply.parameters?.token
  const connection = getConnection(agent)
  if (!token || !connection) return failed(translate('transfers.no_upload_token'))
  if (options.signal?.aborted) return canceled

  const isInMemory = !(content instanceof File) && content.size > LARGE_BYTES
  const onDisk = isInMemory ? await globalThis.hostIpc?.fileOnDisk(content) : undefined
  try {
    const body = new FormData()
    body.append('json', JSON.stringify({ token }))
    body.append('file', onDisk?.file ?? content, baseName(filepath, separatorOf(agent)))
    const sent = await requestTransfer(connection, { ...options, path: '/upload', body })
    if (sent.status !== 'ok') return sent
    tellFileWritten({ agent, server, filepath })
    return { status: 'ok' }
  } finally {
    onDisk?.release()
  }
}
