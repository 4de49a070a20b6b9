import http from 'node:http'
import https from 'node:https'
import { text } from 'node:stream/consumers'
import type { HttpProxyReply, HttpProxyRequest } from '@/bridge/channels'
import type { Addresses } from './addresses'
import { MINUTE } from '../time'

/** Makes an HTTPS request for the page, which could not read the reply itself. */
export function makeHttpRequest(
  { hostname, port, path, method = 'GET', headers, body }: HttpProxyRequest,
  addresses: Pick<Addresses, 'originOf'>,
  timeoutMs = MINUTE,
): Promise<HttpProxyReply> {
  const origin = new URL(addresses.originOf(hostname))
  const { request } = origin.protocol === 'http:' ? http : https
  const signal = AbortSignal.timeout(timeoutMs)

  return new Promise((resolve, reject) => {
    const fail = (cause: Error) =>
      reject(signal.aborted ? new Error(`${hostname} did not answer in time`, { cause }) : cause)

    request(
      {
        hostname: origin.hostname.replace(/^\[|\]$/g, ''), // IPv6 addresses lose their brackets
        port: origin.port || port || 443,
        path,
        method,
        headers,
        signal,
      },
      response => {
        text(response).then(
          body => resolve({ statusCode: response.statusCode ?? 0, headers: response.headers, body }),
          fail,
        )
      },
    )
      .on('error', fail)
      .end(body)
  })
}
