import { onScopeDispose, shallowReactive } from 'vue'
import { askAgent } from '../asking/askAgent'
import { useAgentMessages } from '../asking/useAgentMessages'
import type { ModId } from '../protocol/mods'

type QueryOutcome = 'found' | 'current' | 'error'
export type QueryState = 'checking' | QueryOutcome

const REQUEST_MS = 30_000
const OUTCOME_MS = 2 * 60_000

/**
 * Has an agent look a workshop item up at once. The outcome is pushed later, and the agent downloads what is newer:
 * `downloaded` tells of that.
 */
export function useWorkshopQueries(
  agent: string,
  { ended, downloaded }: { ended: (id: string, outcome: QueryOutcome) => void; downloaded: () => void },
) {
  /** By id; an outcome stays until the next query. */
  const states = shallowReactive(new Map<string, QueryState>())
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  const awaited = new Set<string>()

  async function query(mod: ModId) {
    const id = String(mod)
    if (!(Number(id) > 0) || !Number.isFinite(Number(id)) || timers.has(id)) return
    const timer = setTimeout(end, OUTCOME_MS, id, 'error')
    timers.set(id, timer)
    states.set(id, 'checking')
    const reply = await askAgent(agent, 'refresh_workshop_mod', { id: Number(id) }, REQUEST_MS)
    if (reply.status === 'error' && timers.get(id) === timer) end(id, 'error')
  }

  function end(id: string, outcome: QueryOutcome) {
    clearTimeout(timers.get(id))
    timers.delete(id)
    states.set(id, outcome)
    if (outcome === 'found') awaited.add(id)
    ended(id, outcome)
  }

  useAgentMessages(agent, 'workshop_force_result', ({ parameters = {} }) => {
    const id = String(parameters.id ?? '').trim()
    if (!timers.has(id)) return // asked by somebody else, or given up
    if (parameters.error) end(id, 'error')
    else if (typeof parameters.discovered === 'boolean') end(id, parameters.discovered ? 'found' : 'current')
  })

  useAgentMessages(agent, 'download_status', ({ type, id, parameters }) => {
    if (type !== 'mod_steam' || parameters?.state !== 'completed') return
    if (awaited.delete(String(id ?? '').trim())) downloaded()
  })

  onScopeDispose(() => timers.forEach(timer => clearTimeout(timer)))

  return { states, query }
}
