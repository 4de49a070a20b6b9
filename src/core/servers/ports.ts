import { isAgentVersionAtLeast } from '../access/versions'
import type { ServerRecord } from '../protocol/servers'
import { getDeploymentConfig } from '../titles/titles'

/** Games whose other ports follow the game port, and the agents that hold them together. */
const LINKED_SINCE = { arma3: '1.1.56', garrysmod: '1.1.54' }

export type LinkedPorts = keyof typeof LINKED_SINCE

/** How the ports of a game hang together on an agent of that version, if they do. */
export function linkedPortsOf(title: string | null | undefined, agentVersion?: string) {
  const { portRules } = getDeploymentConfig(title)
  if (portRules !== 'arma3' && portRules !== 'garrysmod') return undefined
  return isAgentVersionAtLeast(agentVersion, LINKED_SINCE[portRules]) ? portRules : undefined
}

/** The ports that follow the game port; none if it isn't a whole number to count on from. */
export function portsAfter<Port extends number | null | undefined>(game: Port, linked: LinkedPorts) {
  if (linked === 'garrysmod') return { query: game, rcon: game }
  return Number.isInteger(game) ? { query: game! + 1, rcon: game! + 4 } : undefined
}

/** The ports that no other server can have: those in use, and those that the server gets at its next stop. */
export const claimedPorts = ({ process }: ServerRecord): number[] =>
  [process?.ports, process?.updateWhileUp?.ports]
    .flatMap(ports => [ports?.game, ports?.query, ports?.rcon])
    .filter(port => typeof port === 'number')

export const LAST_PORT = 65_535

export const isPort = (port: unknown) =>
  Number.isInteger(port) && Number(port) >= 1024 && Number(port) <= LAST_PORT
