/*
 * Ties the component and icon names of the widget registry to the Vue components that draw them.
 * Both tables are keyed by the registry's own types, so a name added there doesn't compile until
 * it has an entry here. The registry itself needs no component imports that way.
 */
import { ChartLine, Cpu, HardDrive, MemoryStick, Network, Server, Users } from '@lucide/vue'
import type { Component } from 'vue'
import AgentMetricsChart from '../widgets/AgentMetricsChart.vue'
import AgentUsers from '../widgets/AgentUsers.vue'
import CpuUsage from '../widgets/CpuUsage.vue'
import DiskIOUsage from '../widgets/DiskIOUsage.vue'
import DiskUsage from '../widgets/DiskUsage.vue'
import HostInfo from '../widgets/HostInfo.vue'
import MemoryUsage from '../widgets/MemoryUsage.vue'
import NetworkIOUsage from '../widgets/NetworkIOUsage.vue'
import type { DashboardWidget } from './hostWidgets'

/** What draws the widgets that the registry names. Each gets `agent` and `componentSize`. */
export const widgetComponents: Record<DashboardWidget['component'], Component> = {
  HostInfo,
  AgentUsers,
  CPUUsage: CpuUsage,
  MemoryUsage,
  DiskUsage,
  NetworkIOUsage,
  DiskIOUsage,
  AgentMetricsChart,
}

/**
 * Keyed by icon, not by widget: 'hard-drive' serves both disk usage and disk traffic.
 */
export const widgetIcons: Record<DashboardWidget['icon'], Component> = {
  server: Server,
  users: Users,
  cpu: Cpu,
  'memory-stick': MemoryStick,
  'hard-drive': HardDrive,
  network: Network,
  'chart-line': ChartLine,
}
