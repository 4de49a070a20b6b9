import { defineAsyncComponent, type Component } from 'vue'
import {
  Archive,
  ChartColumn,
  ChartLine,
  Folder,
  List,
  Puzzle,
  Settings,
  SlidersHorizontal,
  Stethoscope,
  Wrench,
} from '@lucide/vue'
import { isAgentVersionAtLeast } from '@/core/access/versions'
import type { TextKey } from '@/core/texts/keys'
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

interface ServerTab {
  label: TextKey
  icon: Component
  isOpen: (gate: TabGate) => boolean
  screen: Component
  isExperiment?: boolean
}

const planned = defineAsyncComponent(() => import('./PlannedTab.vue'))

const canView = ({ may }: TabGate) => may('server.view')
const canUpdate = ({ may }: TabGate) => may('server.update')

const hasMods = ({ title, managesPlugins }: TabGate) =>
  hasFeature(title, 'modSupport') || (getModManagementComponent(title) === 'umod' && managesPlugins)

/** In their order on the page, which also decides where an operator lands who may not open the first ones. */
export const SERVER_TABS = {
  ServerOverview: {
    label: 'ServerViewBase.navigation.overview',
    icon: ChartLine,
    isOpen: canView,
    screen: planned,
  },
  ServerMetrics: {
    label: 'ServerViewBase.navigation.metrics',
    icon: ChartColumn,
    isOpen: canView,
    screen: planned,
  },
  ServerFiles: {
    label: 'ServerViewBase.navigation.files',
    icon: Folder,
    isOpen: ({ may }) => may('file.read'),
    screen: planned,
  },
  ServerMods: {
    label: 'ServerViewBase.navigation.mods',
    icon: Puzzle,
    isOpen: gate => canUpdate(gate) && hasMods(gate),
    screen: planned,
  },
  ServerConfiguration: {
    label: 'ServerViewBase.navigation.configuration',
    icon: SlidersHorizontal,
    isOpen: gate => canUpdate(gate) && hasFeature(gate.title, 'configSupport'),
    screen: planned,
  },
  ServerSettings: {
    label: 'ServerViewBase.navigation.settings',
    icon: Settings,
    isOpen: canUpdate,
    screen: planned,
  },
  ServerMaintenance: {
    label: 'ServerViewBase.navigation.maintenance',
    icon: Wrench,
    isOpen: gate => canUpdate(gate) && isAgentVersionAtLeast(gate.agentVersion, '1.1.6'),
    screen: planned,
  },
  ServerBackups: {
    label: 'ServerViewBase.navigation.backups',
    icon: Archive,
    isOpen: canUpdate,
    screen: planned,
  },
  ServerEvents: {
    label: 'ServerViewBase.navigation.events',
    icon: List,
    isOpen: gate => canView(gate) && isAgentVersionAtLeast(gate.agentVersion, '1.1.14'),
    screen: planned,
  },
  ServerTroubleshooter: {
    label: 'ServerViewBase.navigation.troubleshooter',
    icon: Stethoscope,
    isOpen: gate => canUpdate(gate) && gate.showsExperiments && hasFeature(gate.title, 'troubleshooter'),
    screen: planned,
    isExperiment: true,
  },
} satisfies Record<string, ServerTab>

export type ServerTabName = keyof typeof SERVER_TABS

export const tabNames = Object.keys(SERVER_TABS) as ServerTabName[]

export const findTab = (name: ServerTabName): ServerTab => SERVER_TABS[name]

export const openTabs = (gate: TabGate) => tabNames.filter(name => findTab(name).isOpen(gate))
