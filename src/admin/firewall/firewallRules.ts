import { differingPaths, mergeEdits, type Sides } from '@/core/editing/differences'
import type { FirewallRule } from '@/core/protocol/firewall'
import type { ServerId, ServerRecord } from '@/core/protocol/servers'

export const directions = ['in', 'out'] as const
export const actions = ['allow', 'block', 'bypass'] as const
export const protocols = ['tcp', 'udp', 'icmpv4', 'icmpv6', 'any'] as const

/** Linux knows a rule by its comment, which is its description; Windows by its name. */
export type FirewallSystem = 'linux' | 'windows'

/** A rule as its fields edit it. */
export type FirewallRuleForm = Record<
  | 'name'
  | 'direction'
  | 'action'
  | 'protocol'
  | 'local_port'
  | 'local_addr'
  | 'remote_port'
  | 'remote_addr'
  | 'program'
  | 'description',
  string
>

const plain = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase()

export const hasPorts = (protocol: string) => ['tcp', 'udp', 'any'].includes(plain(protocol))

export const newRule = (): FirewallRuleForm => ({
  name: '',
  direction: 'in',
  action: 'allow',
  protocol: 'tcp',
  local_port: '',
  local_addr: 'any',
  remote_port: '',
  remote_addr: '',
  program: '',
  description: '',
})

export const ruleForm = (rule: FirewallRule): FirewallRuleForm => ({
  name: rule.name ?? '',
  direction: plain(rule.direction) || 'in',
  action: plain(rule.action) || 'allow',
  protocol: plain(rule.protocol) || 'tcp',
  local_port: String(rule.local_port ?? ''),
  local_addr: rule.local_addr ?? '',
  remote_port: String(rule.remote_port ?? ''),
  remote_addr: rule.remote_addr ?? '',
  program: '',
  description: rule.description ?? '',
})

/** A protocol without ports leaves none behind. */
export function withProtocol(form: FirewallRuleForm, protocol: string): FirewallRuleForm {
  if (!hasPorts(protocol)) return { ...form, protocol, local_port: '', remote_port: '' }
  const needsAny = protocol === 'any' && !form.local_port.trim()
  return { ...form, protocol, local_port: needsAny ? 'any' : form.local_port }
}

const isListed = ({ direction, action, protocol }: FirewallRuleForm) =>
  directions.some(value => value === direction) &&
  actions.some(value => value === action) &&
  protocols.some(value => value === protocol)

const hasLocalPort = ({ protocol, local_port }: FirewallRuleForm) =>
  !hasPorts(protocol) || !!local_port.trim()

export const canCreate = (form: FirewallRuleForm, system: FirewallSystem) =>
  isListed(form) &&
  hasLocalPort(form) &&
  !!form.local_addr.trim() &&
  !!(system === 'linux' ? form.description : form.name).trim()

export const canUpdate = (form: FirewallRuleForm) => isListed(form) && hasLocalPort(form)

/** What is sent for a new rule. Fields without a value are left out, but for the comment that names a Linux rule. */
export function createParameters(form: FirewallRuleForm, system: FirewallSystem) {
  const { name, description, local_addr, ...others } = trimmed(form)
  return {
    name: name || (system === 'linux' ? description : ''),
    ...kindOf(others),
    local_addr,
    ...filled({ description, remote_addr: others.remote_addr, program: others.program }),
    ...(hasPorts(others.protocol) && {
      local_port: others.local_port,
      ...filled({ remote_port: others.remote_port }),
    }),
  }
}

/**
 * What is sent for a change of the rule that the agent knows as `name`. A field that was cleared is sent empty, but
 * never the comment of a Linux rule: that names it.
 */
export function updateParameters(
  form: FirewallRuleForm,
  rule: FirewallRule,
  name: string,
  system: FirewallSystem,
) {
  const { description: typed, local_addr, ...others } = trimmed(form)
  // What nobody touched keeps its blanks, or the rule would get another name.
  const description = form.description === rule.description ? form.description : typed
  const cleared = (field: 'remote_port' | 'remote_addr' | 'description', value: string) =>
    value || (rule[field] && !(field === 'description' && system === 'linux')) ? { [field]: value } : {}
  return {
    name,
    ...kindOf(others),
    local_addr,
    ...cleared('remote_addr', others.remote_addr),
    ...cleared('description', description),
    ...(hasPorts(others.protocol) && {
      local_port: others.local_port,
      ...cleared('remote_port', others.remote_port),
    }),
  }
}

const transportOf = ({ protocol, local_port, remote_port }: FirewallRuleForm) => ({
  protocol,
  local_port,
  remote_port,
})

/**
 * What was edited of a rule, on top of what it has become. Where only one of the two protocols has ports, they are one
 * value: edited ports without a protocol for them would be lost, and a protocol without its ports open to all.
 */
export function mergeRules(sides: Sides<FirewallRuleForm>): FirewallRuleForm {
  const { base, mine, theirs } = sides
  const merged = mergeEdits(sides)
  const isOneValue = hasPorts(mine.protocol) !== hasPorts(theirs.protocol)
  const isEdited = differingPaths(transportOf(base), transportOf(mine)).length > 0
  return isOneValue && isEdited ? { ...merged, ...transportOf(mine) } : merged
}

const trimmed = (form: FirewallRuleForm) =>
  Object.fromEntries(Object.entries(form).map(([name, value]) => [name, value.trim()])) as FirewallRuleForm
const kindOf = ({
  direction,
  action,
  protocol,
}: Pick<FirewallRuleForm, 'direction' | 'action' | 'protocol'>) =>
  ({ direction, action, protocol }) as Pick<FirewallRule, 'direction' | 'action' | 'protocol'>
const filled = (fields: Record<string, string>) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value))

/** The name by which the agent finds a rule; a rule without one can't be changed. */
export const ruleIdentity = ({ name, description }: FirewallRule, system: FirewallSystem) =>
  (system === 'linux' ? description || name : name || description) || ''

/** What a rule has become in a newer list. Nobody can tell which it is of several with one name, as Windows has them. */
export function newerRule(rule: FirewallRule, rules: readonly FirewallRule[], system: FirewallSystem) {
  const namesakes = rules.filter(other => ruleIdentity(other, system) === ruleIdentity(rule, system))
  return namesakes.length === 1 ? namesakes[0]! : rule
}

/** Windows brings hundreds of rules of its own. */
export const visibleRules = (rules: readonly FirewallRule[], system: FirewallSystem) =>
  system === 'windows' ? rules.filter(({ name }) => !name?.startsWith('@{Microsoft')) : rules

const searched =
  'name description direction action protocol local_port local_addr remote_port remote_addr program'.split(
    ' ',
  ) as (keyof FirewallRule)[]

export function filterRules(rules: readonly FirewallRule[], search: string) {
  const query = plain(search)
  return rules.filter(rule =>
    searched
      .map(name => plain(rule[name]))
      .join(' ')
      .includes(query),
  )
}

const MANAGED_PREFIX = 'TXVelmora_'

/** The game server for which the agent keeps a rule. One id can begin like another, so the longest counts. */
export function managedServerId(
  { name }: FirewallRule,
  servers: readonly ServerRecord[],
): string | undefined {
  if (!name?.startsWith(MANAGED_PREFIX)) return undefined
  const rest = name.slice(MANAGED_PREFIX.length)
  const ids = servers.map(({ id }: { id?: ServerId }) => String(id ?? '')).filter(Boolean)
  return ids
    .sort((one, other) => other.length - one.length)
    .find(id => rest === id || rest.startsWith(`${id}_`))
}

/** The ports of a server, the usual ones first. */
export function serverPortEntries({ process }: ServerRecord): [kind: string, port: unknown][] {
  const { game, query, rcon, ...others } = process?.ports ?? {}
  return Object.entries({ game, query, rcon, ...others }).filter(([, port]) => (port ?? '') !== '')
}
