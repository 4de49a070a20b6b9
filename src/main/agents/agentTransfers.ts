import {
  type ClientRequest,
  request as httpRequest,
  type IncomingMessage,
  type RequestOptions,
} from 'node:http'
import { request as httpsRequest } from 'node:https'
import { Transform, type Writable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { AgentDownload, TransferProgress } from '@/bridge/channels'
import { countTrailing, EDGE_BYTES, findWrapping, type Wrapping } from '@/bridge/wrappedFile'
import { replaceFileBy } from '../files/files'
import { SECOND } from '../time'

/** A transfer on which nothing moves for so long has failed. */
const STALLED_MS = 60 * SECOND
const PROGRESS_EVERY_MS = 200
/** What waits for the disk is written at once. */
const BUFFERED_BYTES = 4 * 1024 * 1024

interface AgentTransfersOptions {
  /** Prepares a request to an agent whose certificate the standard verification refuses; nothing after any other. */
  request(origin: string, options: RequestOptions): Promise<ClientRequest | undefined>
  report(progress: TransferProgress): void
}

/** Fetches files of agents and writes them to the disk as they come, whatever their size. */
export function createAgentTransfers({ request: requestAgent, report }: AgentTransfersOptions) {
  const running = new Map<string, AbortController>()

  /** Rejects when the agent gives no whole file; then nothing lies at the path that wasn't there before. */
  const download = (request: AgentDownload, path: string, mode?: number) =>
    replaceFileBy(
      path,
      file => pass(request, file.createWriteStream({ highWaterMark: BUFFERED_BYTES })),
      mode,
    )

  /** Writes the file to `target` as it comes. */
  async function pass({ id, ...request }: AgentDownload, target: Writable): Promise<void> {
    const life = new AbortController()
    running.set(id, life)
    try {
      const reply = await redeem(request, life)
      const type = reply.headers['content-type'] ?? ''
      const total = Number(reply.headers['content-length']) || undefined
      const unwrapped = unwrap(type, bytes => report({ id, bytes, total }))
      await pipeline(reply, unwrapped, target, { signal: life.signal })
    } catch (cause) {
      throw life.signal.aborted ? life.signal.reason : cause
    } finally {
      running.delete(id)
    }
  }

  async function redeem(
    { statusURL, username, password, token }: Omit<AgentDownload, 'id'>,
    life: AbortController,
  ): Promise<IncomingMessage> {
    const url = new URL(`${statusURL.replace(/\/$/, '')}/download`)
    const isSecure = url.protocol === 'https:'
    const body = JSON.stringify({ token })
    const options: RequestOptions = {
      host: url.hostname.replace(/^\[|\]$/g, ''), // of an IPv6 address
      port: url.port || undefined,
      path: url.pathname,
      method: 'POST',
      headers: {
        host: url.host,
        authorization: `Basic ${Buffer.from(`${username}:${password}`, 'latin1').toString('base64')}`,
        'content-type': 'application/json',
        'content-length': Buffer.byteLength(body),
        connection: 'close',
      },
      signal: life.signal,
    }
    const prepared = isSecure ? await requestAgent(url.origin, options) : undefined
    life.signal.throwIfAborted() // which has ended the prepared one
    return new Promise((resolve, reject) => {
      const request = prepared ?? (isSecure ? httpsRequest : httpRequest)(options)
      request.setTimeout(STALLED_MS, () => life.abort(new Error('The transfer has stalled')))
      request.on('error', reject)
      // Alone after a switch to another protocol, which nobody asked for.
      request.on('close', () => reject(new Error('Download failed: the agent sent no file')))
      request.on('response', reply => {
        const { statusCode = 0 } = reply
        if (statusCode >= 200 && statusCode < 300) return resolve(reply)
        reply.destroy()
        reject(new Error(`Download failed: HTTP ${statusCode}`))
      })
      request.end(body)
    })
  }

  return {
    download,
    pass,
    cancel: (id: string) => running.get(id)?.abort(),
    /** Before the host quits: what isn't complete is dropped. */
    close() {
      for (const life of running.values()) life.abort()
    },
  }
}

export type AgentTransfers = ReturnType<typeof createAgentTransfers>

/**
 * Passes on the file that a body holds, and tells how much of the body has come. Of a wrapped file, the last pieces wait
 * until it is known what they are.
 */
function unwrap(contentType: string, report: (bytes: number) => void) {
  let bytes = 0
  let reportedAt = 0
  let isHead = true
  let wrapping: Wrapping | undefined
  let held: Buffer[] = []
  let heldBytes = 0

  function takeHead() {
    isHead = false
    const begin = Buffer.concat(held)
    wrapping = findWrapping(contentType, begin.subarray(0, EDGE_BYTES))
    held = [begin.subarray(wrapping?.start ?? 0)]
    heldBytes = held[0]!.length
  }

  function release(stream: Transform, keptBytes: number) {
    while (held.length && heldBytes - held[0]!.length >= keptBytes) {
      const piece = held.shift()!
      heldBytes -= piece.length
      stream.push(piece)
    }
  }

  return new Transform({
    readableHighWaterMark: BUFFERED_BYTES,
    writableHighWaterMark: BUFFERED_BYTES,
    transform(piece: Buffer, _encoding, done) {
      bytes += piece.length
      const now = Date.now()
      if (now - reportedAt >= PROGRESS_EVERY_MS) {
        reportedAt = now
        report(bytes)
      }
      try {
        held.push(piece)
        heldBytes += piece.length
        if (isHead && heldBytes >= EDGE_BYTES) takeHead()
        if (!isHead) release(this, wrapping ? EDGE_BYTES : 0)
        done()
      } catch (cause) {
        done(cause as Error)
      }
    },
    flush(done) {
      report(bytes)
      try {
        if (isHead) takeHead()
        const tail = Buffer.concat(held)
        this.push(wrapping ? tail.subarray(0, tail.length - countTrailing(wrapping, tail)) : tail)
        done()
      } catch (cause) {
        done(cause as Error)
      }
    },
  })
}
