/*
 * Checks which settings tabs are offered, and in which order, for different rights, agent
 * versions, systems and plug-in states. Each row states how it differs from `root`, and the test
 * builds the gate from the two.
 */
import { expect, it } from 'vitest'
import { isAgentVersionAtLeast } from '@/core/access/versions'
import { openSettingsTabs, type SettingsGate } from './settingsTabs'

const root = { rights: ['*'], version: '1.1.60', isRoot: true, system: 'Windows', hasSteamDownloader: false }
/**
 * Tabs are parted by single blanks, so rows that remove one have to take a neighbouring blank with
 * it.
 */
const all = 'AgentTasks BackupTargetsList AgentPlugins SteamCDNServers FirewallRules AgentConfig'

it.each<[string, Partial<SettingsGate> & { rights?: string[]; version?: string }, string]>([
  ['root on Windows', {}, all],
  [
    'with the Steam downloader',
    { hasSteamDownloader: true },
    'AgentTasks BackupTargetsList AgentPlugins AgentSteam FirewallRules AgentConfig',
  ],
  [
    'before the plug-ins are known',
    { hasSteamDownloader: undefined },
    'AgentTasks BackupTargetsList AgentPlugins FirewallRules AgentConfig',
  ],
  ['in debug mode', { isDebugging: true }, `${all} UserSpacesList`],
  ['on Linux, whose firewall is off', { system: 'linux' }, all.replace('FirewallRules ', '')],
  ['an old agent', { rights: ['server.update'], version: '1.1.39', isRoot: false }, 'AgentTasks'],
  [
    'an old agent in debug mode',
    { rights: ['server.update'], version: '1.1.39', isRoot: false, isDebugging: true },
    'AgentTasks BackupTargetsList',
  ],
  [
    'root before 1.1.56',
    { version: '1.1.55', isDebugging: true },
    `${all.replace(' AgentConfig', '')} UserSpacesList`,
  ],
])('offers %s the right tabs', (_, differences, tabs) => {
  // An explicit undefined in a row replaces the false of `root`, which is how the unknown plug-in
  // state gets through. Rights and version are split off because the gate takes them as functions.
  const { rights, version, ...others } = { ...root, ...differences }
  // `others` comes last, so a row can switch debugging on over the default here.
  const gate: SettingsGate = {
    may: key => rights.includes('*') || rights.includes(key),
    isAtLeast: minimum => isAgentVersionAtLeast(version, minimum),
    isDebugging: false,
    isFirewallManaged: { windows: true, linux: false },
    ...others,
  }
  expect(openSettingsTabs(gate).join(' ')).toBe(tabs)
})
