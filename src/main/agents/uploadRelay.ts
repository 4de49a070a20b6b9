import type { ClientRequest, IncomingMessage } from 'node:http'
import { Transform } from 'node:stream'

/**
 * Sends on what the page uploads. An agent may refuse it and close before it has read everything; the next write would
 * fail then, and with it the answer be lost. So whatever has come from the agent is read before each piece.
 */
export function relayUpload(page: IncomingMessage, onward: ClientRequest) {
  const pieces = new Transform({
    // The first turn ends the present one; only between two does Node.js look for what has come.
    transform: (piece, _encoding, done) => void setImmediate(() => setImmediate(done, null, piece)),
  })
  page.pipe(pieces).pipe(onward)

  // The browser reads no answer before its upload has ended.
  const drop = () => page.unpipe(pieces).resume()
  onward.on('error', drop)
  onward.on('close', drop)
}
