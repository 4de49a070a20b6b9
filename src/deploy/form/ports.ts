import type { ServerRecord } from '@/core/protocol/servers'
import {
  claimedPorts,
  isPort,
  LAST_PORT,
  linkedPortsOf,
  portsAfter,
  type LinkedPorts,
} from '@/core/servers/ports'
import { getDeploymentConfig } from '@/core/titles/titles'

/** An emptied field holds no number. */
export interface Ports {
  game: number | null
  query: number | null
  rcon: number | null
}

/** How a game wants its ports, on one agent. */
interface PortRules {
  basePort: number
  rule: 'rust' | 'scum' | 'arma3' | 'garrysmod' | null
  /** The game port decides the others. */
  linked?: LinkedPorts
}

export type PortFault = 'invalid' | 'occupied' | 'scum' | 'rust'

/** Without a title, as for an archive, the common rules count. */
export function portRulesOf(title: string | null, agentVersion: string | undefined): PortRules {
  const { basePort, portRules } = getDeploymentConfig(title)
  return { basePort, rule: portRules, linked: linkedPortsOf(title, agentVersion) }
}

export function linkPorts({ game, query, rcon }: Ports, { linked }: PortRules): Ports {
  if (!linked) return { game, query, rcon }
  return { game, ...(portsAfter(game, linked) ?? { query: null, rcon: null }) }
}

/** The ports of all servers, and the one that the agent itself listens on. */
export function occupiedPorts(servers: readonly ServerRecord[], agentPort: number | undefined): Set<number> {
  return new Set([...servers.flatMap(claimedPorts), agentPort].filter(port => port !== undefined))
}

/** The first free ports of the game's range; none when everything is taken. */
export function proposePorts(rules: PortRules, occupied: ReadonlySet<number>): Ports | undefined {
  const { basePort, rule, linked } = rules
  const step = !linked ? 100 : linked === 'arma3' ? 10 : 1
  for (let base = basePort; base <= LAST_PORT; base += step) {
    const ports = linked
      ? linkPorts({ game: base, query: null, rcon: null }, rules)
      : { game: base + 2, query: base + (rule === 'scum' ? 4 : 3), rcon: base + 5 }
    // Games use the port below the game port too.
    const needed = linked ? Object.values(ports) : [base, ...Object.values(ports)]
    if (needed.every(port => port <= LAST_PORT && !occupied.has(port))) return ports
  }
  return undefined
}

/** The first port that another server or the agent has, or that stands twice. */
export const findOccupied = ({ game, query, rcon }: Ports, occupied: ReadonlySet<number>) =>
  [game, query, rcon].find((port, at, all) => occupied.has(port!) || all.indexOf(port) < at)

/** What is wrong with the ports. All but "invalid" can be overridden. */
export function findPortFault(
  ports: Ports,
  { rule, linked }: PortRules,
  occupied: ReadonlySet<number>,
): PortFault | undefined {
  const { game, query, rcon } = ports
  const all = linked === 'garrysmod' ? [game] : [game, query, rcon]
  if (!all.every(isPort)) return 'invalid'
  if (new Set(all).size < all.length || all.some(port => occupied.has(port!))) return 'occupied'
  if (rule === 'scum' && query !== game! + 2) return 'scum'
  if (rule === 'rust' && Math.min(game!, query!) < 10_000) return 'rust'
  return undefined
}
