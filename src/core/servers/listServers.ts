import { serversWith } from '../access/permissions'
import { askAgent } from '../asking/askAgent'
import { isRefused } from '../asking/isRefused'
import type { Answer } from '../protocol/envelope'
import { beginQuestion, noteServerRecords } from './liveServers'

/** The servers of an agent that its user may see. Whoever holds one of them hears what the list tells about it. */
export async function listServers(agent: string): Promise<Answer<'servers'>> {
  const askedAt = beginQuestion()
  const answer = await askForServers(agent)
  if (answer.status === 'ok') noteServerRecords(agent, answer.servers ?? [], askedAt)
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
