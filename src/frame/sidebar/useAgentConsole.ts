import type { Ref } from 'vue'
import { sendRequest } from '@/core/connections/requests'
import { parseExactJson, writeExactJson } from '@/core/values/exactNumbers'
import type { AgentRequest } from '@/core/protocol/envelope'
import { useAgentMessages } from '@/core/asking/useAgentMessages'
import type { ConsoleLine } from '../widgets/consoleLine'
import { useConsoleBuffer } from '../widgets/useConsoleBuffer'

const LINES_KEPT = 10_000

/** What the current agent prints, and a way to send it whole requests. The lines outlive the panel that shows them. */
export function useAgentConsole(agent: Ref<string | undefined>) {
  const { lines, add: addLines, clear } = useConsoleBuffer<ConsoleLine>(LINES_KEPT)
  /** The agent whose lines these are. */
  let owner: string | undefined

  function add(line: ConsoleLine) {
    if (owner !== agent.value) clear()
    owner = agent.value
    addLines([line])
  }

  useAgentMessages(agent, 'stdout', ({ parameters }) => add(readConsoleLine(String(parameters?.log ?? ''))))

  /** Sends what was typed as it is. False when that isn't a request or the agent is away. */
  async function sendTyped(text: string): Promise<boolean> {
    let request: unknown
    try {
      request = parseExactJson(text)
    } catch {
      return false
    }
    add({ channel: 'stdin', message: text })
    const asked = agent.value ?? ''
    try {
      const reply = await sendRequest(asked, request as AgentRequest)
      if (agent.value === asked) add({ channel: 'response', message: writeExactJson(reply) })
      return true
    } catch {
      return false
    }
  }

  return { stdoutBuffer: lines, sendTyped }
}

/** Agents part their lines by tabs; of four parts the second is the level. */
function readConsoleLine(log: string): ConsoleLine {
  const parts = log.split('\t')
  return { message: log, channel: 'stdout', logLevel: parts.length === 4 ? parts[1]!.toLowerCase() : null }
}
