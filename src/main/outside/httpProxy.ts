import http, { type IncomingMessage } from 'node:http'
import https from 'node:https'
import { text } from 'node:stream/consumers'
import type { HttpProxyReply, HttpProxyRequest } from '@/bridge/channels'
import type { Addresses } from './addresses'
import { MINUTE } from '../time'

/** Makes an HTTPS request for the page, which could not read the reply itself. */
export async function makeHttpRequest(
  { hostname, port, path, method = 'GET', headers, body }: HttpProxyRequest,
  addresses: Pick<Addresses, 'originOf'>,
  timeoutMs = MINUTE,
): Promise<HttpProxyReply> {
  const origin = new URL(addresses.originOf(hostname))
  const { request } = origin.protocol === 'http:' ? http : https
  const signal = AbortSignal.timeout(timeoutMs)
  const options = {
    hostname: origin.hostname.replace(/^\[|\]$/g, ''), // IPv6 addresses lose their brackets
    port: origin.port || port || 443,
    path,
    method,
    headers,
    signal,
  }

  try {
    const response = await new Promise<IncomingMessage>((resolve, reject) => {
      request(options, resolve)
        .on('error', reject)
        // Alone after a switch to another protocol, which nobody asked for.
        .on('close', () => reject(new Error(`${hostname} gave no answer`)))
        .end(body)
    })
    return { statusCode: response.statusCode ?? 0, headers: response.headers, body: await text(response) }
  } catch (cause) {
    throw signal.aborted ? new Error(`${hostname} did not answer in time`, { cause }) : cause
  }
}
