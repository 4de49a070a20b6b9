import type { NoParameters } from './envelope'

export interface FirewallRule {
  name?: string
  description?: string
  direction?: 'in' | 'out'
  action?: 'allow' | 'block' | 'bypass'
  protocol?: 'tcp' | 'udp' | 'icmpv4' | 'icmpv6' | 'any'
  /** Texts such as "any" and "27015". */
  local_port?: string | number
  remote_port?: string | number
  local_addr?: string
  remote_addr?: string
  program?: string
}

/** Windows knows a rule by its name, Linux by its description. */
export interface FirewallActions {
  firewall_list: { send: NoParameters; reply: { parameters?: { rules?: FirewallRule[] } } }
  firewall_rule_create: { send: FirewallRule & { name: string }; reply: unknown }
  firewall_rule_update: { send: FirewallRule & { name: string }; reply: unknown }
  firewall_rule_delete: { send: { name: string }; reply: unknown }
}
