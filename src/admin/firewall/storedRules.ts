import { askAgent } from '@/core/asking/askAgent'
import { rememberSaves } from '@/core/editing/recentSaves'
import type { FirewallRule } from '@/core/protocol/firewall'
import { ruleIdentity, type FirewallSystem } from './firewallRules'

/** Firewalls can be slow. */
export const FIREWALL_MS = 60_000

const saves = rememberSaves<FirewallRule>()

/** The rules of a host, also where the agent still lists one as it was before a save. */
export async function askRules(agent: string, system: FirewallSystem) {
  const reply = await askAgent(agent, 'firewall_list', {}, FIREWALL_MS)
  if (reply.status === 'error') return reply
  const rules = (reply.parameters?.rules ?? []).map(rule =>
    saves.correct(`${agent}\n${ruleIdentity(rule, system)}`, rule),
  )
  return { status: 'ok' as const, rules }
}

/**
 * Changes the rule that the agent knows as `name`. `listed` is that rule as it was just listed, if it is the only one. With
 * another name it isn't remembered: a new rule may get the former one at once.
 */
export async function updateRule(
  agent: string,
  system: FirewallSystem,
  { name, ...changes }: FirewallRule & { name: string },
  listed?: FirewallRule,
) {
  const reply = await askAgent(agent, 'firewall_rule_update', { name, ...changes }, FIREWALL_MS)
  const saved = { ...listed, ...changes }
  if (reply.status === 'ok' && listed && ruleIdentity(saved, system) === name)
    saves.add(`${agent}\n${name}`, listed, saved)
  return reply
}
