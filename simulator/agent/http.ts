import type { IncomingMessage, ServerResponse } from 'node:http'
import type { SimulatedAgent } from './agent'
import { answerDownload, answerUpload } from './transfers'

/** Any web page can ask for "//", which is no address to `URL`. */
export const pathOf = ({ url = '/' }: IncomingMessage) => url.split('?', 1)[0]!

/** The HTTP side: status document, credential probe, file transfer. Like real agents it grants no other origin. */
export async function answerHttp(agent: SimulatedAgent, request: IncomingMessage, response: ServerResponse) {
  const path = pathOf(request)
  const route = `${request.method} ${path}`
  agent.noteVisit(route)

  if (route === 'GET /') {
    const { agent: facts, os, system } = agent.host.systemInfo()
    response.setHeader('Content-Type', 'application/json')
    response.end(JSON.stringify({ agent: { version: facts.version }, os, system }))
    return
  }
  if (!['GET /ws', 'POST /download', 'POST /upload'].includes(route)) return end(response, 404)
  if (agent.blocksSignIn) return end(response, 429)
  if (!isSignedIn(agent, request)) return end(response, 401)

  // Good credentials, but no socket: a bad request is how an agent says yes to the probe.
  if (path === '/ws') return end(response, 400)
  if (path === '/download') return answerDownload(agent, request, response)
  return answerUpload(agent, request, response)
}

function isSignedIn(agent: SimulatedAgent, request: IncomingMessage) {
  const [scheme, code = ''] = (request.headers.authorization ?? '').split(' ')
  const [name = '', ...password] = Buffer.from(code, 'base64').toString('latin1').split(':')
  return scheme === 'Basic' && agent.users.signIn(name, password.join(':')) !== undefined
}

export function end(response: ServerResponse, status: number, text = '') {
  response.statusCode = status
  response.end(text)
}
