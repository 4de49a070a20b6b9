import { serversWith } from '../access/permissions'
import { askAgent } from '../asking/askAgent'
import { isRefused } from '../asking/isRefused'
import type { Answer } from '../protocol/envelope'
import { pause } from '../values/time'
import { beginQuestion, noteServerRecords } from './liveServers'

/** What a thousand servers tell would else hold up the page for longer than a frame. */
const NOTED_AT_ONCE = 300

/** The servers of an agent that its user may see. Whoever holds one of them hears what the list tells about it. */
export async function listServers(agent: string): Promise<Answer<'servers'>> {
  const askedAt = beginQuestion()
  const answer = await askForServers(agent)
  const records = (answer.status === 'ok' && answer.servers) || []
  for (let from = 0; from < records.length; from += NOTED_AT_ONCE) {
    if (from > 0) await pause(0)
    noteServerRecords(agent, records.slice(from, from + NOTED_AT_ONCE), askedAt)
  }
  return answer
}

/** Whoever has rights for single servers may be refused the list, and then these servers are asked for one by one. */
async function askForServers(agent: string): Promise<Answer<'servers'>> {
  const listed = await askAgent(agent, 'servers', {})
  if (listed.status === 'ok' || !isRefused(listed)) return listed
  const own = serversWith('server.view', agent)
  if (own.length === 0) return listed

  const answers = await Promise.all(own.map(server => askAgent(agent, 'server', { server })))
  const lost = answers.find(answer => answer.status === 'error' && !isRefused(answer))
  if (lost?.status === 'error') return lost // without it the list would look complete
  return { status: 'ok', servers: answers.flatMap(answer => (answer.status === 'ok' && answer.server) || []) }
}
