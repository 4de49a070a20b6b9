/** What decides which tabs of an agent's settings are offered. */
export interface SettingsGate {
  may: (permissionKey: string) => boolean
  isAtLeast: (version: string) => boolean
  isDebugging: boolean
  isRoot: boolean
  /** The family of the host's system, such as "linux". */
  system?: string
  isFirewallManaged: { windows: boolean; linux: boolean }
  /** Undefined until the agent has told its plug-ins. */
  hasSteamDownloader?: boolean
}

export type SettingsTabName = keyof typeof gates

const since = (version: string, { isAtLeast, isDebugging }: SettingsGate) => isDebugging || isAtLeast(version)
const showsPlugins = (gate: SettingsGate) => gate.may('agent.plugins') && since('1.1.55', gate)
const showsSteam = (gate: SettingsGate) => showsPlugins(gate) && gate.hasSteamDownloader === true

/** In the order of the tabs. */
const gates = {
  AgentTasks: () => true,
  BackupTargetsList: gate => gate.may('server.update') && since('1.1.40', gate),
  AgentPlugins: showsPlugins,
  AgentSteam: showsSteam,
  SteamCDNServers: gate =>
    !showsSteam(gate) &&
    !(showsPlugins(gate) && gate.hasSteamDownloader === undefined) &&
    gate.may('root.internals') &&
    since('1.1.40', gate),
  FirewallRules(gate) {
    const system = gate.system?.toLowerCase()
    const isManaged = (system === 'windows' || system === 'linux') && gate.isFirewallManaged[system]
    return isManaged && gate.may('*') && since('1.1.45', gate)
  },
  AgentConfig: gate => gate.isRoot && gate.isAtLeast('1.1.56'),
  UserSpacesList: gate => gate.isDebugging && gate.may('*'),
} satisfies Record<string, (gate: SettingsGate) => boolean>

export const openSettingsTabs = (gate: SettingsGate) =>
  (Object.keys(gates) as SettingsTabName[]).filter(name => gates[name](gate))
