import { isAgentVersionAtLeast } from '@/core/access/versions'
import type { ServerRecord } from '@/core/protocol/servers'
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
  /** The game port decides the others; older agents don't hold them together. */
  isLinked: boolean
}

export type PortFault = 'invalid' | 'occupied' | 'scum' | 'rust'

const LAST_PORT = 65_535
const linkedSince: Partial<Record<NonNullable<PortRules['rule']>, string>> = {
  arma3: '1.1.56',
  garrysmod: '1.1.54',
}

/** Without a title, as for an archive, the common rules count. */
export function portRulesOf(title: string | null, agentVersion: string | undefined): PortRules {
  const { basePort, portRules } = getDeploymentConfig(title)
  const since = portRules && linkedSince[portRules]
  return { basePort, rule: portRules, isLinked: !!since && isAgentVersionAtLeast(agentVersion, since) }
}

export function linkPorts({ game, query, rcon }: Ports, { rule, isLinked }: PortRules): Ports {
  if (!isLinked) return { game, query, rcon }
  if (rule === 'garrysmod') return { game, query: game, rcon: game }
  const isWhole = Number.isInteger(game)
  return { game, query: isWhole ? game! + 1 : null, rcon: isWhole ? game! + 4 : null }
}

/** The ports of all servers, and the one that the agent itself listens on. */
export function occupiedPorts(servers: readonly ServerRecord[], agentPort: number | undefined): Set<number> {
  const ports = servers.flatMap(({ process }) => {
    const { game, query, rcon } = process?.ports ?? {}
    return [game, query, rcon]
  })
  return new Set([...ports, agentPort].filter(port => port !== undefined))
}

/** The first free ports of the game's range; none when everything is taken. */
export function proposePorts(rules: PortRules, occupied: ReadonlySet<number>): Ports | undefined {
  const { basePort, rule, isLinked } = rules
  const step = !isLinked ? 100 : rule === 'arma3' ? 10 : 1
  for (let base = basePort; base <= LAST_PORT; base += step) {
    const ports = isLinked
      ? linkPorts({ game: base, query: null, rcon: null }, rules)
      : { game: base + 2, query: base + (rule === 'scum' ? 4 : 3), rcon: base + 5 }
    // Games use the port below the game port too.
    const needed = isLinked ? Object.values(ports) : [base, ...Object.values(ports)]
    if (needed.every(port => port <= LAST_PORT && !occupied.has(port))) return ports
  }
  return undefined
}

export const isPort = (port: number | null) => Number.isInteger(port) && port! >= 1024 && port! <= LAST_PORT

/** What is wrong with the ports. All but "invalid" can be overridden. */
export function findPortFault(
  ports: Ports,
  { rule, isLinked }: PortRules,
  occupied: ReadonlySet<number>,
): PortFault | undefined {
  const { game, query, rcon } = ports
  const all = isLinked && rule === 'garrysmod' ? [game] : [game, query, rcon]
  if (!all.every(isPort)) return 'invalid'
  if (new Set(all).size < all.length || all.some(port => occupied.has(port!))) return 'occupied'
  if (rule === 'scum' && query !== game! + 2) return 'scum'
  if (rule === 'rust' && Math.min(game!, query!) < 10_000) return 'rust'
  return undefined
}
