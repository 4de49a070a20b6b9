import { holdIn } from '../values/holdIn'
import type { AgentConnection } from './registry'
import { awaitsAnswer } from './requests'

/** What is under way, with the label of the agent that it needs. */
const runs = new Map<Promise<unknown>, string>()

/**
 * For work of several steps: its agent stays connected until it is done, also in browser mode, where the operator may
 * open another one meanwhile. What would end with the window runs in `holdWindow`, which does the same.
 */
export const holdAgent = <Result>(agent: string, work: Promise<Result>) => holdIn(runs, work, agent)

/** Work on the agent is under way, or a question to it unanswered. */
export const isAtWork = ({ name, websocket }: AgentConnection) =>
  [...runs.values()].includes(name) || awaitsAnswer(websocket)
