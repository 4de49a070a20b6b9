import { isAgentVersionAtLeast } from '@/core/access/versions'
import { getModManagementComponent, hasFeature } from '@/core/titles/titles'

/** What decides whether a tab is there. */
export interface TabGate {
  /** Whether the operator has this right on the server. */
  may: (permission: string) => boolean
  /** The key of the server's game title. */
  title?: string
  agentVersion?: string
  /** Games whose plug-ins are managed like mods get the tab for them. */
  managesPlugins: boolean
  showsExperiments: boolean
}

const canView = ({ may }: TabGate) => may('server.view')
const canUpdate = ({ may }: TabGate) => may('server.update')

const hasMods = ({ title, managesPlugins }: TabGate) =>
  hasFeature(title, 'modSupport') || (getModManagementComponent(title) === 'umod' && managesPlugins)

/** In their order on the page, which also decides where an operator lands who may not open the first ones. */
const gates = {
  ServerOverview: canView,
  ServerMetrics: canView,
  ServerFiles: ({ may }) => may('file.read'),
  ServerMods: gate => canUpdate(gate) && hasMods(gate),
  ServerConfiguration: gate => canUpdate(gate) && hasFeature(gate.title, 'configSupport'),
  ServerSettings: canUpdate,
  ServerMaintenance: gate => canUpdate(gate) && isAgentVersionAtLeast(gate.agentVersion, '1.1.6'),
  ServerBackups: canUpdate,
  ServerEvents: gate => canView(gate) && isAgentVersionAtLeast(gate.agentVersion, '1.1.14'),
  ServerTroubleshooter: gate =>
    canUpdate(gate) && gate.showsExperiments && hasFeature(gate.title, 'troubleshooter'),
} satisfies Record<string, (gate: TabGate) => boolean>

export type ServerTabName = keyof typeof gates

export const openTabs = (gate: TabGate) =>
  (Object.keys(gates) as ServerTabName[]).filter(name => gates[name](gate))
