/*
 * Ties each tab of a server's view to its label, icon and screen. The table is typed by
 * `ServerTabName`, which is derived from the gates, so a gate without an entry here doesn't
 * compile, nor does an entry without a gate. `openTabs` lists names in the order of the gates, so
 * moving an entry here doesn't change that list.
 */
import type { Component } from 'vue'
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
import { onDemand } from '@/frame/widgets/onDemand'
import type { ServerTabName } from './tabGates'

interface ServerTab {
  label: TextKey
  icon: Component
  /** Gets `ServerTabProps`. */
  screen: Component
  /**
   * This mark doesn't close the tab by itself: the gate has to ask for `showsExperiments` as well,
   * as that of the troubleshooter does.
   */
  isExperiment?: boolean
}

/**
 * These are made once, when the module loads, because Vue takes a new component object for a
 * different component and would mount the screen afresh. Each import sits in a function, which
 * leaves it to `onDemand` when to run it.
 */
const overview = onDemand(() => import('../overview/ServerOverview.vue'))
const events = onDemand(() => import('../events/ServerEvents.vue'))
const configuration = onDemand(() => import('../config/ServerConfiguration.vue'))
const mods = onDemand(() => import('../mods/ServerMods.vue'))
const files = onDemand(() => import('../files/ServerFiles.vue'))
const backups = onDemand(() => import('../backups/ServerBackups.vue'))
const metrics = onDemand(() => import('../metrics/ServerMetrics.vue'))
const settings = onDemand(() => import('../settings/ServerSettings.vue'))
const maintenance = onDemand(() => import('../maintenance/ServerMaintenance.vue'))
const troubleshooter = onDemand(() => import('../troubleshooter/ServerTroubleshooter.vue'))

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
