import { mkdir, rm, writeFile } from 'node:fs/promises'
import { randomUUID } from 'node:crypto'
import { basename, join } from 'node:path'
import type { DevToolsSession } from './devtools'
import { DiskFile } from './diskFile'
import { PORT, type BlobReference, type FileKind, type PageReport } from './pageSide'

/** Longer texts reach the page through a file: one expression of several megabytes takes seconds. */
const LONG_TEXT = 256 * 1024
const PIECE_BYTES = 256 * 1024
const PIECES_AT_ONCE = 8

/** The host's end of one page: carries messages and bytes both ways. */
export class PageMessages {
  /** Messages leave in their order, also when one of them takes the longer way. */
  private lastMessage = Promise.resolve()
  /** Files that the page still uses, by name. */
  private readonly keptFiles = new Map<string, string>()

  constructor(
    private readonly session: DevToolsSession,
    private readonly transferDir: string,
    private readonly answer: (channel: string, args: unknown[]) => unknown,
  ) {}

  send(channel: string, args: unknown[]) {
    const json = toJson(args)
    this.lastMessage = this.lastMessage
      .then(() => {
        if (json.length < LONG_TEXT) void this.run(`emit(${toScript(channel, json)})`)
        else return this.passFile(json, transfer => `emitFile(${toScript(transfer, channel)})`)
      })
      .catch(() => {}) // the window has closed or loads anew
  }

  takeStored(changes: Record<string, string | null | undefined>) {
    const values = Object.fromEntries(Object.entries(changes).map(([key, value]) => [key, value ?? null]))
    void this.run(`takeStored(${JSON.stringify(values)})`)
  }

  /** Long reports come as a blob; this gives the report itself. */
  async read(payload: string): Promise<PageReport> {
    const report = JSON.parse(payload) as PageReport
    return report.type === 'long' ? JSON.parse((await this.readBlob(report.blob)).toString()) : report
  }

  async take(call: Extract<PageReport, { type: 'call' }>) {
    try {
      const args = (await this.unpack(call.args)) as unknown[]
      if (call.channel === 'shell:keep-file')
        await this.lendFile(call.id!, await this.writeTransfer(args[0] as Buffer))
      else if (call.channel === 'shell:drop-file') await this.dropFile(args[0] as string)
      else {
        const value = await this.answer(call.channel, args)
        if (call.id) await this.reply(call.id, value)
      }
    } catch (cause) {
      const message = cause instanceof Error ? cause.message : String(cause)
      if (call.id) await this.run(`settle(${toScript(call.id, false, JSON.stringify(message))})`)
      else console.warn(`[Shell] "${call.channel}" failed:`, cause)
    }
  }

  /** The page has gone, and with it everything that it still used. */
  async dropFiles() {
    await Promise.all([...this.keptFiles.keys()].map(name => this.dropFile(name)))
  }

  private async reply(id: string, value: unknown) {
    if (value instanceof DiskFile) return this.lendFile(id, value.path)
    if (value instanceof Uint8Array) return this.passReply(id, value, 'bytes')
    const json = toJson(value) as string | undefined
    if (json && json.length >= LONG_TEXT) return this.passReply(id, json, 'json')
    await this.run(`settle(${toScript(id, true, json)})`)
  }

  private passReply(id: string, content: string | Uint8Array, kind: FileKind) {
    return this.passFile(content, transfer => `settleFile(${toScript(transfer, id, kind)})`)
  }

  private async passFile(content: string | Uint8Array, use: (transfer: string) => string) {
    const path = await this.writeTransfer(content)
    try {
      await this.giveFile(path, use)
    } finally {
      await remove(path)
    }
  }

  /** The page says when it needs the file no more. */
  private async lendFile(id: string, path: string) {
    await this.giveFile(path, transfer => {
      this.keptFiles.set(transfer, path)
      return `settleFile(${toScript(transfer, id, 'file')})`
    })
  }

  private async dropFile(name: string) {
    const path = this.keptFiles.get(name)
    this.keptFiles.delete(name)
    if (path) await remove(path)
  }

  private async writeTransfer(content: string | Uint8Array): Promise<string> {
    const path = await newTransferPath(this.transferDir)
    await writeFile(path, content, { mode: 0o600 })
    return path
  }

  /** Puts the file into an input of the page, then lets the page use it; its name is the transfer's. */
  private async giveFile(path: string, use: (transfer: string) => string) {
    const transfer = basename(path)
    const { result } = await this.session.send('Runtime.evaluate', {
      expression: `${PORT}.createInput(${toScript(transfer)})`,
    })
    if (!result.objectId) throw new Error('The page has gone')
    await this.session.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId })
    await this.run(use(transfer))
  }

  private async run(call: string) {
    await this.session
      .send('Runtime.evaluate', { expression: `${PORT}?.${call}`, awaitPromise: true, silent: true })
      .catch(() => {}) // the page has gone, and with it whoever waited
  }

  private async unpack(value: unknown): Promise<unknown> {
    if (Array.isArray(value)) return Promise.all(value.map(member => this.unpack(member)))
    if (value === null || typeof value !== 'object') return value
    if ('$blob' in value) return this.readBlob(value as BlobReference)
    if ('$bigint' in value) return BigInt(value.$bigint as string)
    const members = Object.entries(value).map(async ([key, member]) => [
      key.startsWith('$') ? key.slice(1) : key,
      await this.unpack(member),
    ])
    return Object.fromEntries(await Promise.all(members))
  }

  private async readBlob({ $blob, size }: BlobReference): Promise<Buffer> {
    const content = Buffer.alloc(size)
    if (!size) return content

    const { result } = await this.session.send('Runtime.evaluate', {
      expression: `${PORT}.takeBlob(${$blob})`,
    })
    const { uuid } = await this.session.send('IO.resolveBlob', { objectId: result.objectId! })
    let next = 0
    const readPieces = async () => {
      while (next < size) {
        const offset = next
        next += PIECE_BYTES
        const piece = await this.session.send('IO.read', {
          handle: `blob:${uuid}`,
          offset,
          size: Math.min(PIECE_BYTES, size - offset),
        })
        content.write(piece.data, offset, piece.base64Encoded ? 'base64' : 'utf8')
      }
    }
    await Promise.all(Array.from({ length: PIECES_AT_ONCE }, readPieces))
    this.session.send('Runtime.releaseObject', { objectId: result.objectId! }).catch(() => {})
    return content
  }
}

/** The name of a file that is on its way to the page. */
export async function newTransferPath(transferDir: string): Promise<string> {
  await mkdir(transferDir, { recursive: true, mode: 0o700 })
  return join(transferDir, randomUUID())
}

/** A file that the browser still holds goes with its folder, when the shell quits. */
const remove = (path: string) => rm(path, { force: true }).catch(() => {})

/** Long numbers travel marked: JSON has no way to tell them from others. */
const toJson = (value: unknown) =>
  JSON.stringify(value, (_key, part) => (typeof part === 'bigint' ? { $bigint: `${part}` } : part))

/** The arguments of a call, written as script. */
function toScript(...args: (string | boolean | undefined)[]): string {
  return args.map(arg => (arg === undefined ? 'undefined' : JSON.stringify(arg))).join(', ')
}
