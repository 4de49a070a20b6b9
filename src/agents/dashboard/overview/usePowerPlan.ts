import { onScopeDispose, shallowRef } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { getConnection } from '@/core/connections/registry'
import { inefficientScheme, parsePowerSchemes, type PowerScheme } from './powerPlans'

/** The screen draws first. */
const CHECK_AFTER_MS = 250

/** The power plan of a Windows host, if it slows game servers down. It is looked up once, and only as root. */
export function usePowerPlan(agent: string) {
  const inefficientPlan = shallowRef<PowerScheme>()

  async function windowsCheckPowerMode() {
    const reply = await askAgent(agent, 'system_command', {
      executor: 'cmd',
      single_line_command: 'powercfg /L',
    })
    const listing = reply.status === 'ok' && reply.parameters?.stdout
    if (listing) inefficientPlan.value = inefficientScheme(parsePowerSchemes(listing))
  }

  const connection = getConnection(agent)
  if (connection?.username === 'root' && connection.systemInfo?.os?.family === 'windows') {
    const timer = setTimeout(windowsCheckPowerMode, CHECK_AFTER_MS)
    onScopeDispose(() => clearTimeout(timer))
  }
  return inefficientPlan
}
