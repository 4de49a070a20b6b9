import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

/** One target of the browser, such as a window's page; the connection itself is the browser's own session. */
export interface DevToolsSession {
  /** Rejects when the browser refuses the command or goes away. */
  send<C extends keyof Commands>(
    command: C,
    ...parameters: Commands[C]['paramsType']
  ): Promise<Commands[C]['returnType']>
  /** Returns the function that ends the listening. */
  on<E extends keyof Events>(event: E, listener: (parameters: Events[E][0]) => void): () => void
}

export interface DevTools extends DevToolsSession {
  session(sessionId: string): DevToolsSession
  /** Resolves when the browser has gone. */
  closed: Promise<void>
}

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

interface PendingCommand {
  command: string
  sessionId: string
  resolve(result: never): void
  reject(cause: Error): void
}

/** Speaks the DevTools protocol: JSON messages, each ended by a zero byte. */
export function connectDevTools(toBrowser: Writable, fromBrowser: Readable): DevTools {
  const pending = new Map<number, PendingCommand>()
  const sessions = new Map<string, EventEmitter>()
  let lastId = 0
  let hasClosed = false

  function openSession(sessionId = ''): DevToolsSession {
    const events = new EventEmitter()
    sessions.set(sessionId, events)
    return {
      on(event, listener) {
        events.on(event, listener)
        return () => events.off(event, listener)
      },
      send: (command, ...[params]) =>
        new Promise((resolve, reject) => {
          if (hasClosed) return reject(new Error('The browser has gone'))
          const id = ++lastId
          pending.set(id, { command, sessionId, resolve, reject })
          toBrowser.write(JSON.stringify({ id, method: command, params, sessionId: sessionId || undefined }))
          toBrowser.write('\0')
        }),
    }
  }

  /** What the browser will never answer. */
  function rejectPending(isLost: (command: PendingCommand) => boolean, reason: string) {
    for (const [id, command] of pending) {
      if (!isLost(command)) continue
      pending.delete(id)
      command.reject(new Error(reason))
    }
  }

  function receive(message: Message) {
    if (message.id === undefined) {
      const events = sessions.get(message.sessionId ?? '')
      events?.emit(message.method!, message.params)
      if (message.method === 'Target.detachedFromTarget') {
        const { sessionId } = message.params as Events['Target.detachedFromTarget'][0]
        sessions.delete(sessionId)
        rejectPending(command => command.sessionId === sessionId, 'The window has closed')
      }
      return
    }
    const command = pending.get(message.id)
    pending.delete(message.id)
    if (message.error) command?.reject(new Error(`${command.command}: ${message.error.message}`))
    else command?.resolve(message.result as never)
  }

  let parts: Buffer[] = []
  fromBrowser.on('data', (data: Buffer) => {
    let start = 0
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      parts.push(data.subarray(start, end))
      receive(JSON.parse(Buffer.concat(parts).toString()))
      parts = []
      start = end + 1
    }
    if (start < data.length) parts.push(data.subarray(start))
  })

  const closed = new Promise<void>(resolve => {
    function close() {
      hasClosed = true
      rejectPending(() => true, 'The browser has gone')
      resolve()
    }
    for (const stream of [toBrowser, fromBrowser]) stream.on('close', close).on('error', close)
  })

  return { ...openSession(), session: openSession, closed }
}
