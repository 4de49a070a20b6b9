import { unanswered } from '../asking/noAnswer'
import { buildAgentHttpUrl } from '../connections/addresses'
import type { AgentConnection } from '../connections/registry'
import type { Failure } from '../protocol/envelope'
import { translate } from '../texts/texts'
import { canceled, failed, type Canceled, type TransferOptions } from './transfer'

/** A transfer on which nothing moves for so long has failed. */
const STALLED_MS = 60_000

interface AgentRequest extends TransferOptions {
  path: '/download' | '/upload'
  body: FormData | string
}

interface Reply {
  status: 'ok'
  type: string
  content: Blob
}

/**
 * One request to an agent's HTTP side. The browser keeps large bodies on the disk, and tells how far it is: of the
 * upload when a form is sent, else of the download.
 */
export function requestTransfer(
  { statusURL, username, password }: AgentConnection,
  { path, body, signal, onProgress }: AgentRequest,
): Promise<Reply | Canceled | Failure> {
  return new Promise(resolve => {
    const request = new XMLHttpRequest()
    const isUpload = typeof body !== 'string'
    let isSent = false
    let stalling: ReturnType<typeof setTimeout> | undefined
    const end = (outcome: Reply | Canceled | Failure) => {
      clearTimeout(stalling)
      signal?.removeEventListener('abort', cancel)
      resolve(outcome)
    }
    const stop = (outcome: Canceled | Failure) => {
      end(outcome)
      request.abort()
    }
    const cancel = () => stop(canceled)
    function noteMovement() {
      clearTimeout(stalling)
      stalling = setTimeout(() => stop(failed(translate('transfers.stalled'))), STALLED_MS)
    }

    request.open('POST', buildAgentHttpUrl(statusURL, path))
    request.responseType = 'blob'
    request.setRequestHeader('Authorization', `Basic ${btoa(`${username}:${password}`)}`)
    if (!isUpload) request.setRequestHeader('Content-Type', 'application/json')
    for (const side of [request, request.upload]) side.addEventListener('progress', noteMovement)
    const watched = isUpload ? request.upload : request
    watched.addEventListener('progress', event =>
      onProgress?.({ bytes: event.loaded, total: event.lengthComputable ? event.total : undefined }),
    )
    request.addEventListener('load', () => {
      const isOk = request.status >= 200 && request.status < 300
      const type = request.getResponseHeader('Content-Type') ?? ''
      // Browsers repeat a request whose connection broke, but a token serves only once.
      if (isUpload && request.status === 403) return end(unanswered)
      end(isOk ? { status: 'ok', type, content: request.response } : failed(`HTTP ${request.status}`))
    })
    request.upload.addEventListener('load', () => (isSent = true))
    request.addEventListener('error', () =>
      end(isUpload && isSent ? unanswered : failed(translate('transfers.unreachable'))),
    )

    if (signal?.aborted) return end(canceled)
    signal?.addEventListener('abort', cancel)
    noteMovement()
    request.send(body)
  })
}
