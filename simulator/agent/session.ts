/*
 * Wraps a socket and decides whether a message goes out now, waits or is dropped. Between
 * `holdBack` and `letPass`, `send` only collects, and `letPass` then sends the collected messages
 * in their order.
 */
import type { WebSocket } from 'ws'
import { writeJson } from './json'
import type { AgentUser } from './users'

/** One signed-in socket. */
export class Session {
  readonly topics = new Set<string>()
  wantsConsoleOutput = false
  private isFrozen = false
  /** What waits until a long message has passed. */
  private queue?: object[]

  constructor(
    readonly id: string,
    readonly user: AgentUser,
    readonly ip: string,
    private socket: WebSocket,
  ) {}

  send(message: object) {
    if (this.queue) this.queue.push(message)
    else if (this.socket.readyState === this.socket.OPEN && !this.isFrozen)
      this.socket.send(writeJson(message))
  }

  holdBack() {
    // A second call keeps what already waits.
    this.queue ??= []
  }

  letPass() {
    const messages = this.queue ?? []
    // The queue goes first: otherwise `send` would append to the very array being walked, and the
    // loop wouldn't end.
    this.queue = undefined
    for (const message of messages) this.send(message)
  }

  freeze() {
    this.isFrozen = true
    this.socket.pause()
  }

  hangUp() {
    this.socket.terminate()
  }
}
