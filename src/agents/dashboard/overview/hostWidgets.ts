/** One widget that the overview of a host can hold. */
export interface DashboardWidget {
  /** Under which its width, place and visibility are stored. */
  id: string
  /** As the settings list it. */
  name: string
  component:
    | 'HostInfo'
    | 'AgentUsers'
    | 'CPUUsage'
    | 'MemoryUsage'
    | 'DiskUsage'
    | 'NetworkIOUsage'
    | 'DiskIOUsage'
    | 'AgentMetricsChart'
  icon: 'server' | 'users' | 'cpu' | 'memory-stick' | 'hard-drive' | 'network' | 'chart-line'
  /** In columns of the grid, 1 to 4. */
  defaultSize: number
}

/** In the order of a first visit. */
export const availableComponents: readonly DashboardWidget[] = [
  { id: 'host-info', name: 'System Information', component: 'HostInfo', icon: 'server', defaultSize: 3 },
  { id: 'agent-users', name: 'Active Users', component: 'AgentUsers', icon: 'users', defaultSize: 1 },
  { id: 'cpu-usage', name: 'CPU Usage', component: 'CPUUsage', icon: 'cpu', defaultSize: 1 },
  {
    id: 'memory-usage',
    name: 'Memory Usage',
    component: 'MemoryUsage',
    icon: 'memory-stick',
    defaultSize: 1,
  },
  { id: 'disk-usage', name: 'Disk Usage', component: 'DiskUsage', icon: 'hard-drive', defaultSize: 1 },
  { id: 'network-io', name: 'Network I/O', component: 'NetworkIOUsage', icon: 'network', defaultSize: 1 },
  { id: 'disk-io', name: 'Disk I/O', component: 'DiskIOUsage', icon: 'hard-drive', defaultSize: 1 },
  {
    id: 'agent-metrics',
    name: 'Agent Metrics',
    component: 'AgentMetricsChart',
    icon: 'chart-line',
    defaultSize: 4,
  },
]

/** Windows doesn't count disk traffic, and only root may see who is signed in. */
export function canComponentBeRendered(
  { id }: DashboardWidget,
  host: { isWindows: boolean; isRoot: boolean },
) {
  if (id === 'disk-io') return !host.isWindows
  if (id === 'agent-users') return host.isRoot
  return true
}
