/*
 * Saves a rule and lists the rules again through a mocked agent, to see when a remembered save
 * corrects the list.
 */
import { expect, it, vi } from 'vitest'
import { askAgent } from '@/core/asking/askAgent'
import type { FirewallRule } from '@/core/protocol/firewall'
import { askRules, updateRule } from './storedRules'

vi.mock('@/core/asking/askAgent')

const ssh = { name: 'ssh', description: 'ssh', local_port: '22' }
/** The rules that are shown when the agent lists these after a save. */
async function shown(changes: FirewallRule, ...rules: FirewallRule[]) {
  // One reply serves both calls: the update looks at its status, the listing at its rules.
  vi.mocked(askAgent).mockImplementation(async () => ({ status: 'ok', parameters: { rules } }))
  await updateRule('Alpha', 'linux', { ...changes, name: 'ssh' }, ssh)
  const reply = await askRules('Alpha', 'linux')
  return reply.status === 'ok' && reply.rules
}

it('gives a new rule nothing of the one that had its name', async () => {
  const renamed = { ...ssh, name: 'ssh-old', description: 'ssh-old' }
  // A new description changes the identity on Linux, so nothing is remembered; the port change
  // below keeps it, and the stale 22 shows as 2222.
  expect(await shown({ description: 'ssh-old' }, renamed, ssh)).toEqual([renamed, ssh])
  expect(await shown({ local_port: '2222' }, ssh)).toEqual([{ ...ssh, local_port: '2222' }])
})
