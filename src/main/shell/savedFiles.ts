import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { open, rename, rm } from 'node:fs/promises'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { basename, dirname, join } from 'node:path'
import { Writable } from 'node:stream'
import type { DevTools, DevToolsSession } from './devtools'
import type { ChosenFile } from './shell'

/** What waits for the disk is written at once. */
const BUFFERED_BYTES = 4 * 1024 * 1024

/**
 * Lets the browser save files that come from the host: only it can open the system's save dialog, and it keeps an older
 * file until the new one is whole. The page "downloads" an address of its own, which leads to the host.
 */
export async function openSavedFiles(origin: string) {
  const addressStart = `${origin}/saved-file/`
  /** Whoever waits for the browser to ask for a file, by its id. */
  const awaited = new Map<string, (response: ServerResponse) => void>()
  const server = createServer((request, response) => {
    const id = basename(request.url!)
    const take = awaited.get(id)
    awaited.delete(id) // each address serves once
    if (!take) return response.destroy() // nobody else is answered
    // The dialog opens with the headers, unless the browser has to look at the content for the file's kind.
    response.writeHead(200, {
      'content-type': 'application/octet-stream',
      'x-content-type-options': 'nosniff',
    })
    response.flushHeaders()
    take(response)
  })
  await once(server.listen(0, '127.0.0.1').unref(), 'listening')
  const { port } = server.address() as AddressInfo

  return {
    port,
    /** Where a request of the page goes that asks for such a file. */
    lead: (address: string) =>
      address.startsWith(addressStart)
        ? `http://127.0.0.1:${port}/${address.slice(addressStart.length)}`
        : undefined,

    /** Null when the operator has cancelled. */
    async choose(
      devtools: DevTools,
      page: DevToolsSession,
      suggestedName: string,
    ): Promise<ChosenFile | null> {
      const id = randomUUID()
      const asked = new Promise<ServerResponse>(resolve => awaited.set(id, resolve))
      const download = followDownload(devtools, addressStart + id)
      const link = JSON.stringify({ href: addressStart + id, download: basename(suggestedName) })
      try {
        await page.send('Runtime.evaluate', {
          expression: `Object.assign(document.createElement('a'), ${link}).click()`,
          userGesture: true, // without one, the second download asks for permission
        })
      } catch (cause) {
        download.forget()
        throw cause
      }
      if (await download.isPlaceChosen) return fillByResponse(await asked, download)
      awaited.delete(id)
      return null
    },

    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

export type SavedFiles = Awaited<ReturnType<typeof openSavedFiles>>

type Download = ReturnType<typeof followDownload>

function followDownload(devtools: DevTools, address: string) {
  let guid = ''
  let isDialogOpen = false
  let choose = (_isChosen: boolean) => {}
  let end = (_path: string | undefined) => {}
  const isPlaceChosen = new Promise<boolean>(resolve => (choose = resolve))
  /** Where it lies once it is whole; nothing when the browser gives it up. */
  const savedAs = new Promise<string | undefined>(resolve => (end = resolve))

  const stopListening = [
    devtools.on('Browser.downloadWillBegin', begun => {
      if (begun.url === address) guid = begun.guid
    }),
    devtools.on('Browser.downloadProgress', ({ guid: moved, state, filePath }) => {
      if (moved !== guid) return
      if (state !== 'inProgress') return forget(state === 'completed' ? (filePath ?? '') : undefined)
      if (isDialogOpen) choose(true)
      isDialogOpen = true
    }),
  ]
  void devtools.closed.then(() => forget())

  function forget(path?: string) {
    for (const stop of stopListening) stop()
    choose(path !== undefined)
    end(path)
  }

  return {
    isPlaceChosen,
    savedAs,
    forget,
    cancel: () => devtools.send('Browser.cancelDownload', { guid }).catch(() => {}), // it has ended
  }
}

function fillByResponse(response: ServerResponse, download: Download): ChosenFile {
  async function drop() {
    await download.cancel() // when an answer just breaks off, the browser keeps half a file
    response.destroy()
  }

  return {
    drop,
    async fill(write) {
      const target = new Writable({
        highWaterMark: BUFFERED_BYTES,
        write: (piece, _encoding, done) => void response.write(piece, done),
        final: done => void response.end(done),
      })
      target.on('error', () => {}) // whoever writes hears of it
      const fault = new Error('The file could not be saved. Is there room for it?')
      const giveUp = () => response.writableFinished || target.destroy(fault)
      response.on('close', giveUp)
      void download.savedAs.then(giveUp)
      try {
        await write(target)
        const path = await download.savedAs
        if (path === undefined) throw fault
        return path
      } catch (cause) {
        await drop()
        throw cause
      }
    },
  }
}

/** The same where no dialog opens: the host writes beside an older file until the new one is whole. */
export function fillByHost(path: string): ChosenFile {
  return {
    drop: async () => {},
    async fill(write) {
      const beside = join(dirname(path), `${basename(path).slice(0, 40)}.${randomUUID()}.part`)
      try {
        // A stream that had to open the file could do so after its removal.
        const file = await open(beside, 'wx')
        try {
          await write(file.createWriteStream({ highWaterMark: BUFFERED_BYTES }))
        } finally {
          await file.close()
        }
        await rename(beside, path)
        return path
      } catch (cause) {
        await rm(beside, { force: true })
        throw cause
      }
    },
  }
}
