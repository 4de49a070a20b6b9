/*
 * Lists and changes the firewall rules of a simulated agent, which all the actions share as one
 * array. Rules are found by the name that counts on the host's system; creating a taken name or
 * touching an unknown one is refused.
 */
import type { FirewallActions, FirewallRule } from '@/core/protocol/firewall'
import type { ActionsOf } from './actions'
import type { SimulatedAgent } from './agent'
import { Refusal } from './refusal'

export const firewallActions: ActionsOf<FirewallActions> = {
  firewall_list: (_, { agent }) => ({ parameters: { rules: agent.firewallRules } }),

  firewall_rule_create(rule, { agent }) {
    if (agent.firewallRules.some(isNamed(agent, rule.name)))
      throw new Refusal('firewall-error', 'A rule of this name exists')
    agent.firewallRules.push({ ...rule })
  },

  firewall_rule_update({ name, ...changes }, { agent }) {
    const rule = Object.assign(find(agent, name), changes)
    if (agent.host.os === 'linux') rule.name = rule.description // the comment is all that names it there
  },

  firewall_rule_delete({ name }, { agent }) {
    // `find` throws for an unknown name, so `indexOf` can't yield -1, with which `splice` would
    // drop the last rule.
    agent.firewallRules.splice(agent.firewallRules.indexOf(find(agent, name)), 1)
  },
}

/**
 * Windows goes by the name first, Linux by the description; an empty one falls back to the other.
 */
const isNamed = (agent: SimulatedAgent, name: string) => (rule: FirewallRule) =>
  (agent.host.os === 'windows' ? rule.name || rule.description : rule.description || rule.name) === name

function find(agent: SimulatedAgent, name: string): FirewallRule {
  const rule = agent.firewallRules.find(isNamed(agent, name))
  if (!rule) throw new Refusal('firewall-error', `There is no rule "${name}"`)
  return rule
}
