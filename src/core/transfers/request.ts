import { readRefusal } from '@/bridge/wrappedFile'
import { unanswered } from '../asking/noAnswer'
import { buildAgentHttpUrl } from '../connections/addresses'
import type { AgentConnection } from '../connections/registry'
import type { Failure } from '../protocol/envelope'
import type { TextKey } from '../texts/keys'
import { translate } from '../texts/texts'
import { MINUTE, OVERSLEPT_MS } from '../values/time'
import { canceled, failed, type Canceled, type TransferOptions } from './transfer'

/** A transfer on which nothing moves for so long is over. */
const STALLED_MS = MINUTE
/** What counts as sent may still lie in the buffers before a line that takes only so much. They hold a few megabytes. */
const SLOW_BYTES_PER_MS = 16
const LONGEST_ARRIVAL_MS = 10 * MINUTE
/** Of what an agent writes beside its refusal. Proxies send whole pages. */
const REASON_LETTERS = 200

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
    let patienceMs = STALLED_MS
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
    /** What was sent whole may have been taken, though nobody says so. */
    const fail = (reason: TextKey) => (isUpload && isSent ? unanswered : failed(translate(reason)))
    function noteMovement() {
      clearTimeout(stalling)
      const stallsAt = Date.now() + patienceMs
      stalling = setTimeout(() => {
        // After a sleep it has to show first whether the connection is still there.
        if (Date.now() - stallsAt > OVERSLEPT_MS) noteMovement()
        else stop(fail('transfers.stalled'))
      }, patienceMs)
    }

    request.open('POST', buildAgentHttpUrl(statusURL, path))
    request.responseType = 'blob'
    request.setRequestHeader('Authorization', `Basic ${btoa(`${username}:${password}`)}`)
    if (!isUpload) request.setRequestHeader('Content-Type', 'application/json')
    // The last one comes right before the upload counts as sent.
    request.upload.addEventListener('progress', ({ loaded }) => {
      patienceMs = Math.min(STALLED_MS + loaded / SLOW_BYTES_PER_MS, LONGEST_ARRIVAL_MS)
    })
    for (const side of [request, request.upload]) side.addEventListener('progress', noteMovement)
    const watched = isUpload ? request.upload : request
    watched.addEventListener('progress', event =>
      onProgress?.({ bytes: event.loaded, total: event.lengthComputable ? event.total : undefined }),
    )
    request.addEventListener('load', async () => {
      clearTimeout(stalling)
      const { status, response: content } = request
      const failure = isUpload ? await findFault(status, content) : faultOf(status)
      end(failure ?? { status: 'ok', type: request.getResponseHeader('Content-Type') ?? '', content })
    })
    request.upload.addEventListener('load', () => (isSent = true))
    request.addEventListener('error', () => end(fail('transfers.unreachable')))

    if (signal?.aborted) return end(canceled)
    signal?.addEventListener('abort', cancel)
    noteMovement()
    request.send(body)
  })
}

const faultOf = (status: number, reason = '') =>
  status >= 200 && status < 300 ? undefined : failed(`HTTP ${status}${reason && `: ${reason}`}`)

/** Why an agent didn't take an upload stands in its answer, which may come with HTTP 200 all the same. */
async function findFault(status: number, content: Blob): Promise<Failure | undefined> {
  const answer = (await content.text()).trim()
  // Browsers repeat a request whose connection broke, but a token serves only once. The gateway says 502 then.
  if (status === 403 || (status === 502 && !answer)) return unanswered
  const refusal = readRefusal(answer)
  return faultOf(status, answer.slice(0, REASON_LETTERS)) ?? (refusal ? failed(refusal) : undefined)
}
