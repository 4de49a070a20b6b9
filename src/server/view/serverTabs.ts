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
import type { TextKey } from '@/core/texts/keys'
import type { ServerTabName } from './tabGates'

interface ServerTab {
  label: TextKey
  icon: Component
  /** Gets `ServerTabProps`. */
  screen: Component
  isExperiment?: boolean
}

const overview = defineAsyncComponent(() => import('../overview/ServerOverview.vue'))
const events = defineAsyncComponent(() => import('../events/ServerEvents.vue'))
const configuration = defineAsyncComponent(() => import('../config/ServerConfiguration.vue'))
const mods = defineAsyncComponent(() => import('../mods/ServerMods.vue'))
const files = defineAsyncComponent(() => import('../files/ServerFiles.vue'))
const backups = defineAsyncComponent(() => import('../backups/ServerBackups.vue'))
const metrics = defineAsyncComponent(() => import('../metrics/ServerMetrics.vue'))
const settings = defineAsyncComponent(() => import('../settings/ServerSettings.vue'))
const maintenance = defineAsyncComponent(() => import('../maintenance/ServerMaintenance.vue'))
const troubleshooter = defineAsyncComponent(() => import('../troubleshooter/ServerTroubleshooter.vue'))

/** What the tabs look like; who may open them stands in `tabGates.ts`. */
export const serverTabs: Record<ServerTabName, ServerTab> = {
  ServerOverview: { label: 'ServerViewBase.navigation.overview', icon: ChartLine, screen: overview },
  ServerMetrics: { label: 'ServerViewBase.navigation.metrics', icon: ChartColumn, screen: metrics },
  ServerFiles: { label: 'ServerViewBase.navigation.files', icon: Folder, screen: files },
  ServerMods: { label: 'ServerViewBase.navigation.mods', icon: Puzzle, screen: mods },
  ServerConfiguration: {
    label: 'ServerViewBase.navigation.configuration',
    icon: SlidersHorizontal,
    screen: configuration,
  },
  ServerSettings: { label: 'ServerViewBase.navigation.settings', icon: Settings, screen: settings },
  ServerMaintenance: { label: 'ServerViewBase.navigation.maintenance', icon: Wrench, screen: maintenance },
  ServerBackups: { label: 'ServerViewBase.navigation.backups', icon: Archive, screen: backups },
  ServerEvents: { label: 'ServerViewBase.navigation.events', icon: List, screen: events },
  ServerTroubleshooter: {
    label: 'ServerViewBase.navigation.troubleshooter',
    icon: Stethoscope,
    screen: troubleshooter,
    isExperiment: true,
  },
}
