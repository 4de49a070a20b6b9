/*
 * Moves files over HTTP by means of tokens. `offer` and `expect` store a callback under a new
 * token; an HTTP request later brings the token, `take` trades it for the callback, and
 * `answerDownload` or `answerUpload` runs it. The settings in `Transfers` are read at that moment
 * and bend the answer, so a change also affects tokens handed out before.
 */
import { randomUUID } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { buffer } from 'node:stream/consumers'
import type { SimulatedAgent } from './agent'
import { end } from './http'

/** What a token stands for; each serves once. */
type Transfer = { kind: 'download'; read: () => Buffer } | { kind: 'upload'; write: (bytes: Buffer) => void }

/** Agents wrap a download in different ways. */
type DownloadForm = 'raw' | 'multipart' | 'multipart with status'

export class Transfers {
  /** How this agent wraps what it sends. */
  form: DownloadForm = 'raw'
  /** The line breaks in the middle of each download. */
  breaksOff = false
  /** No download ever ends, as that of a log which is just being written. */
  isEndless = false
  /** Takes uploads in, but the connection breaks before the answer. */
  losesAnswers = false
  /** Stores no upload, and answers so. Some agents do that with HTTP 200. */
  refusal?: { status: number; text: string }
  private tokens = new Map<string, Transfer>()

  /**
   * `read` isn't called here but when the token is redeemed.
   */
  offer(read: () => Buffer): string {
    return this.remember({ kind: 'download', read })
  }

  expect(write: (bytes: Buffer) => void): string {
    return this.remember({ kind: 'upload', write })
  }

  take<Kind extends Transfer['kind']>(token: unknown, kind: Kind) {
    const transfer = this.tokens.get(String(token))
    // A token of the other kind isn't used up: an upload token sent for a download gives undefined
    // and can still serve its upload.
    if (transfer?.kind !== kind) return undefined
    // Gone before the transfer starts, so one that fails halfway needs a new token.
    this.tokens.delete(String(token))
    return transfer as Extract<Transfer, { kind: Kind }>
  }

  private remember(transfer: Transfer) {
    const token = randomUUID()
    this.tokens.set(token, transfer)
    return token
  }
}

export async function answerDownload(
  agent: SimulatedAgent,
  request: IncomingMessage,
  response: ServerResponse,
) {
  // The body is JSON with a `token`. If it can't be read, the token is undefined and the answer is
  // 403.
  const transfer = agent.transfers.take(readToken(String(await buffer(request))), 'download')
  if (!transfer) return end(response, 403, 'Unknown token')
  const bytes = transfer.read()
  // The response is never ended and carries no length, so the client keeps waiting for more.
  if (agent.transfers.isEndless) return void response.write(bytes)

  if (agent.transfers.form === 'raw') {
    response.setHeader('Content-Type', 'application/octet-stream')
    // Announces the full length even when the line breaks below, which lets the client notice that
    // bytes are missing.
    response.setHeader('Content-Length', bytes.length)
    if (agent.transfers.breaksOff) {
      // Sends the first half, rounded down: 3 of 7 bytes. Destroying the response in the callback
      // gives that half time to be written.
      response.write(bytes.subarray(0, bytes.length / 2), () => response.destroy())
      return
    }
    response.end(bytes)
    return
  }
  const boundary = 'agent-part-7f3a'
  const head = `--${boundary}\r\nContent-Disposition: form-data; name="file"; filename="file"\r\n\r\n`
  // The form with status ends in a piece of JSON where the plain one has its closing boundary.
  const tail =
    agent.transfers.form === 'multipart' ? `\r\n--${boundary}--` : '{"status":"ok","action":"file_download"}'
  response.setHeader('Content-Type', `multipart/form-data; boundary=${boundary}`)
  response.end(Buffer.concat([Buffer.from(head), bytes, Buffer.from(tail)]))
}

export async function answerUpload(
  agent: SimulatedAgent,
  request: IncomingMessage,
  response: ServerResponse,
) {
  const headers = { 'Content-Type': request.headers['content-type'] ?? '' }
  // `Response` serves as the parser for the form. It needs the content type of the request,
  // because that names the boundary. A body that can't be parsed becomes undefined and leads to
  // the 400 below.
  const form = await new Response(await buffer(request), { headers }).formData().catch(() => undefined)
  const file = form?.get('file')
  // Checked before the token is taken, so a malformed form doesn't use it up.
  if (!form || !(file instanceof Blob)) return end(response, 400, 'The form lacks a file')

  const transfer = agent.transfers.take(readToken(String(form.get('json'))), 'upload')
  if (!transfer) return end(response, 403, 'Unknown token')
  const { refusal } = agent.transfers
  // By now the token is spent, but nothing has been written.
  if (refusal) return end(response, refusal.status, refusal.text)
  transfer.write(Buffer.from(await file.arrayBuffer()))
  if (agent.transfers.losesAnswers) return void request.socket.destroy()
  end(response, 200, JSON.stringify({ status: 'ok' }))
}

/**
 * Never throws: text that isn't JSON gives undefined, and so does "null", which is what a form
 * without a `json` field leads to.
 */
function readToken(json: string): unknown {
  try {
    return JSON.parse(json).token
  } catch {
    return undefined
  }
}
