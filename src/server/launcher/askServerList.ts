/*
 * Finds the host's address in its connection and asks the agent for the query port, then passes
 * both to the server list. A missing address, reply or port ends the way early with a `failure`
 * text, before the list is asked. What the list answers goes through `readAnswer`, which keeps the
 * body in `payload` whether or not it is usable.
 */
import { askAgent } from '@/core/asking/askAgent'
import { getConnection } from '@/core/connections/registry'
import { outsideAddresses } from '@/bridge/outsideAddresses'
import { translate } from '@/core/texts/texts'
import type { LauncherAnswer } from './launcherReply'

export const publicAddressOf = (agent: string) => getConnection(agent)?.installationDetails?.connection?.addr

/** Asks an outside list of DayZ servers how it sees the server. */
export async function askServerList(agent: string, server: string): Promise<LauncherAnswer> {
  const address = publicAddressOf(agent)
  if (!address) return { failure: translate('ServerViewBase.dzsaQuery.missingPrereq') }
  const reply = await askAgent(agent, 'server', { server })
  if (reply.status !== 'ok' || !reply.server)
    return { failure: translate('ServerViewBase.dzsaQuery.serverRpcFailed') }
  const port = reply.server.process?.ports?.query
  // A port of 0 counts as missing too.
  if (!port) return { failure: translate('ServerViewBase.dzsaQuery.missingQueryPort') }

  return queryServerList(address, port)
}

/** As `askServerList`, for a place that is known. */
export async function queryServerList(address: string, port: number): Promise<LauncherAnswer> {
  try {
    // Through the host, since a page may not read what other sites answer.
    const { statusCode, body } = await web.fetch({
      hostname: new URL(outsideAddresses.dayzServerList).hostname,
      path: `/api/v1/query/${encodeURIComponent(address)}/${encodeURIComponent(port)}`,
      headers: { 'User-Agent': 'Torvex Velmora Manager' },
    })
    return readAnswer(statusCode, body)
  } catch (cause) {
    // There is no `httpStatus` here, since no answer came; what was thrown need not be an `Error`.
    return { failure: cause instanceof Error ? cause.message : String(cause) }
  }
}

function readAnswer(httpStatus: number, body: string): LauncherAnswer {
  try {
    const payload: unknown = JSON.parse(body)
    if (httpStatus >= 200 && httpStatus <= 299) return { httpStatus, payload }
    // A 500 with a JSON body keeps that body beside the failure.
    return {
      httpStatus,
      payload,
      failure: translate('ServerViewBase.dzsaQuery.httpError', { status: httpStatus }),
    }
  } catch {
    // An HTML page lands here even with status 200, as `{ raw: body }`.
    return {
      httpStatus,
      payload: { raw: body },
      failure: translate('ServerViewBase.dzsaQuery.invalidJson'),
    }
  }
}
