/*
 * Checks how a rule travels from the form to the parameters for the agent, how edits merge with
 * newer rules, and how rules are matched and searched. Linux and Windows are compared side by
 * side, since they identify a rule by different fields.
 */
import { expect, it } from 'vitest'
import {
  canCreate,
  createParameters,
  filterRules,
  managedServerId,
  mergeRules,
  newRule,
  ruleForm,
  ruleIdentity,
  updateParameters,
  withProtocol,
} from './firewallRules'

const game = { ...newRule(), local_port: ' 2302 ', description: ' Game ' }

it('names a new rule as its system does', () => {
  const common = { direction: 'in', action: 'allow', protocol: 'tcp', local_addr: 'any', local_port: '2302' }
  // The form has a description but no name, which is enough on Linux and not on Windows.
  expect([canCreate(game, 'linux'), canCreate(game, 'windows')]).toEqual([true, false])
  expect(createParameters(game, 'linux')).toEqual({ ...common, name: 'Game', description: 'Game' })
  expect(createParameters({ ...game, name: 'dayz', description: '' }, 'windows')).toEqual({
    ...common,
    name: 'dayz',
  })
})

it('sends no ports with a protocol that has none', () => {
  const ping = withProtocol(game, 'icmpv4')
  expect(createParameters(ping, 'linux')).not.toHaveProperty('local_port')
  // `ping` has lost its ports, so going back to a protocol with ports fills in "any".
  expect(withProtocol(ping, 'any').local_port).toBe('any')
})

it('clears what the operator has cleared, but never the comment that names a Linux rule', () => {
  const rule = {
    name: 'a',
    description: 'Game',
    remote_addr: '10.0.0.1',
    remote_port: '1',
    protocol: 'UDP' as never,
  }
  const cleared = { ...ruleForm(rule), remote_addr: '', description: '', local_port: '5' }
  const common = {
    direction: 'in',
    action: 'allow',
    protocol: 'udp',
    local_addr: '',
    local_port: '5',
    remote_port: '1',
  }
  // The emptied address is sent because the rule had one; the emptied description is left out on
  // Linux.
  expect(updateParameters(cleared, rule, ruleIdentity(rule, 'linux'), 'linux')).toEqual({
    ...common,
    name: 'Game',
    remote_addr: '',
  })
  expect(updateParameters(cleared, rule, ruleIdentity(rule, 'windows'), 'windows')).toEqual({
    ...common,
    name: 'a',
    remote_addr: '',
    description: '',
  })
})

it('sends the comment that names a Linux rule as it came, unless it was edited', () => {
  const rule = { description: 'Game ' }
  const form = { ...ruleForm(rule), local_port: '5' }
  const sent = (description: string) =>
    updateParameters({ ...form, description }, rule, ruleIdentity(rule, 'linux'), 'linux')
  // Equal to the stored description, so its trailing blank survives; the edited one below is
  // trimmed, while `name` keeps the old identity.
  expect(sent('Game ')).toMatchObject({ name: 'Game ', description: 'Game ' })
  expect(sent('Games ')).toMatchObject({ name: 'Game ', description: 'Games' })
})

it.each([
  ['a port was edited and the protocol changed', { local_port: '81' }, { protocol: 'udp' }, 'udp 81'],
  ['ports were edited of what has none now', { local_port: '81' }, withProtocol(game, 'icmpv4'), 'tcp 81'],
  ['nothing was edited of what has none now', { remote_addr: 'a' }, withProtocol(game, 'icmpv4'), 'icmpv4 '],
])('keeps ports with a protocol for them when %s', (_, edits, changes, merged) => {
  // In the first row both protocols have ports, so the fields merge singly: udp from theirs, 81
  // from mine. In the second just mine has ports and they were edited, so protocol and ports come
  // from mine. In the third the edit is elsewhere, so theirs stands with an empty port.
  const { protocol, local_port } = mergeRules({
    base: game,
    mine: { ...game, ...edits },
    theirs: { ...game, ...changes },
  })
  expect(`${protocol} ${local_port}`).toBe(merged)
})

it.each([
  ['TXVelmora_dayz', 'dayz'],
  ['TXVelmora_dayz_2', 'dayz_2'],
  ['TXVelmora_dayz_2_query', 'dayz_2'],
  ['TXVelmora_dayz_query', 'dayz'],
  ['TXVelmora_dayzer', undefined],
  ['dayz', undefined],
])('the rule %s is kept for %s', (name, server) => {
  // For "dayz_2_query" the longer id "dayz_2" is tried before "dayz", which would match as well.
  // "dayzer" fails because an underscore must follow the id.
  expect(managedServerId({ name }, [{ id: 'dayz' }, { id: 'dayz_2' }])).toBe(server)
})

it('finds a rule by neighbouring fields, too', () => {
  const rules = [{ name: 'Game', direction: 'in', action: 'allow' } as const, { name: 'Web' }]
  // The fields are joined by blanks in a fixed order, so "in allow" spans direction and action.
  expect(filterRules(rules, ' IN allow ')).toEqual([rules[0]])
})
