import type { ClientRequest, IncomingMessage } from 'node:http'
import type { Socket } from 'node:net'

/** How long an agent may take to let a socket open. */
const UPGRADE_TIMEOUT_MS = 15_000

const SOCKET_HEADERS = /^(upgrade|connection|sec-websocket-.+)$/

/**
 * Repeats the upgrade of a page towards an agent; from then on both ends speak to each other directly. Of the agent's
 * answer the page gets only what a socket needs: the browser would send its cookies to everything at this address. The
 * agent's time runs at once, and the returned function takes the request when that is prepared.
 */
export function relayUpgrade(page: Socket, head: Buffer) {
  const patience = setTimeout(() => page.destroy(), UPGRADE_TIMEOUT_MS)
  page.on('close', () => clearTimeout(patience))

  return (onward: ClientRequest) => {
    if (page.destroyed) return void onward.destroy()
    page.on('close', () => onward.destroy())
    onward.on('close', () => clearTimeout(patience)) // once the socket is open, too
    onward.on('error', () => page.destroySoon())
    onward.on('response', answer => {
      page.end(writeHead(answer), 'latin1')
      answer.destroy()
    })
    onward.on('upgrade', (answer, agent: Socket, first) => {
      agent.on('error', () => {}) // it closes then
      agent.on('close', () => page.destroySoon())
      page.on('close', () => agent.destroySoon())
      page.write(writeHead(answer), 'latin1')
      page.write(first)
      agent.write(head)
      page.pipe(agent).pipe(page)
    })
    onward.end()
  }
}

function writeHead({ statusCode, statusMessage, headers }: IncomingMessage) {
  const passed = Object.entries(headers).filter(([name]) => SOCKET_HEADERS.test(name))
  const lines = passed.map(([name, value]) => `${name}: ${String(value)}\r\n`)
  return `HTTP/1.1 ${statusCode} ${statusMessage}\r\n${lines.join('')}\r\n`
}
