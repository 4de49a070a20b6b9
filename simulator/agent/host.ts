import type { HostSample } from '@/core/protocol/agentUpkeep'
import type { AgentHealth, SystemInfo } from '@/core/protocol/host'

const GB = 1024 ** 3

export interface HostOptions {
  /** Of the agent; screens offer more to newer ones. */
  version?: string
  os?: 'windows' | 'linux'
  hostname?: string
  cores?: number
  memoryGb?: number
  diskGb?: number
}

/** The machine that an agent runs on: what it is, and figures that move. */
export class Host {
  version: string
  readonly os: 'windows' | 'linux'
  readonly hostname: string
  /** Address under which players reach the host. */
  publicAddress = '203.0.113.20'
  readonly identity = 'c0ffee00-5eed-4a11-8bad-f00dfacade00'
  readonly cores: number
  readonly memoryBytes: number
  readonly diskBytes: number
  /** One sample a minute, oldest first. */
  readonly history: HostSample[] = []
  /** What commands print, by the whole line. */
  readonly commands: Record<string, string> = {
    'powercfg /L': 'Power Scheme GUID: 8c5e7fda-e8bf-4a96-9a85-a6e23a8c635c  (High performance) *\r\n',
    'ip -brief addr show': 'lo UNKNOWN 127.0.0.1/8 ::1/128\neth0 UP 10.0.0.5/24 fe80::1/64\n',
    'Get-NetIPAddress | Select-Object InterfaceAlias,IPAddress | ConvertTo-Csv -NoTypeInformation':
      '"InterfaceAlias","IPAddress"\r\n"Ethernet","10.0.0.5"\r\n"Loopback","127.0.0.1"\r\n',
  }
  /** Windows only: what games with windows of their own need. */
  interactiveSession = {
    session_username: 'Administrator',
    start_server_interactive: true,
    start_server_as_system: false,
    user_is_admin: true,
  }
  readonly used = { cpu: 18, memory: 0, disk: 0, threads: 84 }
  readonly moved = { netRead: 8 * GB, netWritten: 21 * GB, diskRead: 96 * GB, diskWritten: 41 * GB }
  private step = 0

  constructor({ version, os, hostname, cores, memoryGb, diskGb }: HostOptions) {
    this.version = version ?? '1.1.60'
    this.os = os ?? 'linux'
    this.hostname = hostname ?? 'game-host'
    this.cores = cores ?? 16
    this.memoryBytes = (memoryGb ?? 64) * GB
    this.diskBytes = (diskGb ?? 1000) * GB
    this.used.memory = Math.round(this.memoryBytes * 0.42)
    this.used.disk = Math.round(this.diskBytes * 0.37)
  }

  get separator() {
    return this.os === 'windows' ? '\\' : '/'
  }

  systemInfo(): Required<SystemInfo> {
    return {
      agent: { version: this.version, identity: this.identity },
      cpu: { cores: this.cores, arch: 'amd64' },
      disk: this.diskBytes,
      memory: this.memoryBytes,
      os:
        this.os === 'windows'
          ? { family: 'windows', type: 'Microsoft Windows Server 2022 Standard', version: '10.0.20348' }
          : { family: 'linux', type: 'debian', version: '12.5' },
      system: { hostname: this.hostname },
    }
  }

  health(): AgentHealth {
    const { netRead, netWritten, diskRead, diskWritten } = this.moved
    return {
      agent: { cpu: round(this.used.cpu / 20), memory: 0.6, goroutines: this.used.threads },
      system: {
        cpu: round(this.used.cpu),
        memory: this.used.memory,
        disk: this.used.disk,
        io: { net: { r: netRead, w: netWritten }, disk: { r: diskRead, w: diskWritten } },
      },
    }
  }

  /** One curve over time, so that the present goes on where the history ends. `time` is in ms since 1970. */
  loadAt(time: number) {
    const minutes = time / 60_000
    return {
      cpu: 34 + 16 * Math.sin(minutes / 90) + 6 * Math.sin(minutes / 7) + 2 * Math.sin(minutes * 11),
      memory: Math.round(this.memoryBytes * (0.45 + 0.06 * Math.sin(minutes / 140))),
      threads: Math.round(84 + 6 * Math.sin(minutes / 40)),
    }
  }

  move() {
    this.step++
    Object.assign(this.used, this.loadAt(Date.now()))
    this.used.disk += 3 * 1024 ** 2
    this.moved.netRead += Math.round(410_000 + 160_000 * Math.sin(this.step / 4))
    this.moved.netWritten += Math.round(1_900_000 + 600_000 * Math.sin(this.step / 6))
    this.moved.diskRead += Math.round(2_400_000 + 2_000_000 * Math.sin(this.step / 5))
    this.moved.diskWritten += Math.round(1_200_000 + 900_000 * Math.sin(this.step / 7))
  }
}

/** The samples of the time before now, as a chart would want them. */
export function hostHistory(host: Host, minutes: number, now = new Date()): HostSample[] {
  const end = Math.floor(now.getTime() / 60_000)
  return Array.from({ length: minutes }, (_, index) => {
    const minute = end - minutes + index
    const { cpu, memory, threads } = host.loadAt(minute * 60_000)
    return {
      date: minute * 60,
      agent: { cpu: round(cpu / 20), memory: 0.6, goroutines: threads },
      system: { cpu: round(cpu), memory },
    }
  })
}

function round(percent: number) {
  return Math.round(percent * 10) / 10
}
