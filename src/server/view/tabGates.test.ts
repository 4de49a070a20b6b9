/*
 * Checks which tabs are open by naming those that a change to a common gate takes away.
 */
import { expect, it } from 'vitest'
import { openTabs, type ServerTabName, type TabGate } from './tabGates'

const gate: TabGate = {
  may: () => true,
  title: 'dayz_pc',
  agentVersion: '1.1.60',
  managesPlugins: true,
  showsExperiments: false,
}

it.each<[string, Partial<TabGate>, ServerTabName[]]>([
  ['a DayZ server', {}, ['ServerTroubleshooter']],
  ['a DayZ server with experiments', { showsExperiments: true }, []],
  ['a Rust server', { title: 'rust_pc' }, ['ServerTroubleshooter']],
  [
    'a Rust server on an older agent',
    { title: 'rust_pc', managesPlugins: false },
    ['ServerMods', 'ServerTroubleshooter'],
  ],
  ['an unknown game', { title: 'chess' }, ['ServerMods', 'ServerConfiguration', 'ServerTroubleshooter']],
  [
    'an agent of unknown version',
    { agentVersion: undefined },
    ['ServerMaintenance', 'ServerEvents', 'ServerTroubleshooter'],
  ],
])('%s lacks these tabs', (_, change, missing) => {
  // The spread also copies an `agentVersion` that is undefined, so that row really loses its
  // version.
  const open = openTabs({ ...gate, ...change })
  // Compared with the same gate plus experiments, which is why the troubleshooter is missing in
  // each row that doesn't switch them on.
  const all = openTabs({ ...gate, showsExperiments: true })
  expect(all.filter(name => !open.includes(name))).toEqual(missing)
})

// Without `server.update` every tab that changes something stays shut. The comparison also fixes
// the order of the names.
it('an operator who may only read sees what there is to read', () => {
  const may = (permission: string) => ['server.view', 'file.read'].includes(permission)
  expect(openTabs({ ...gate, may })).toEqual([
    ...(['ServerOverview', 'ServerMetrics', 'ServerFiles', 'ServerEvents'] as const),
  ])
})
