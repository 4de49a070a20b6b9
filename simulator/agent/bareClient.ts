/*
 * Opens a WebSocket to an agent, records every message and matches answers to requests by their
 * `idempotence` value.
 */
import { WebSocket } from 'ws'
import type { SimulatedAgent } from './agent'

export type Message = Record<string, unknown>

/** A client without the manager's code, so that an agent is judged by what it sends. */
export async function signIn(agent: SimulatedAgent, password = agent.credentials.password) {
  // The credentials travel as subprotocols, so they have to be valid header tokens and differ from
  // each other.
  const socket = new WebSocket(agent.url, ['SMP1.0', agent.credentials.username, password])
  const messages: Message[] = []
  const waiting = new Map<unknown, (reply: Message) => void>()
  let asked = 0

  socket.on('message', data => {
    const message = JSON.parse(String(data)) as Message
    messages.push(message)
    // Pushed messages match no request and are only recorded.
    waiting.get(message.idempotence)?.(message)
  })
  await new Promise((done, fail) => socket.once('open', done).once('error', fail))

  return {
    messages,
    protocol: socket.protocol,
    ask(action: string, parameters?: object): Promise<Message> {
      const idempotence = `request-${++asked}`
      socket.send(JSON.stringify({ action, parameters, idempotence }))
      // Registering after the send is early enough, as answers arrive in a later event.
      return new Promise(done => waiting.set(idempotence, done))
    },
  }
}
