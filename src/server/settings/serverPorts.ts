import type { ServerProcess, ServerRecord } from '@/core/protocol/servers'
import { claimedPorts, isPort, portsAfter, type LinkedPorts } from '@/core/servers/ports'
import type { TextKey } from '@/core/texts/keys'

type Ports = NonNullable<ServerProcess['ports']>

/** The ports as the game will use them: some games derive all others from the game port. */
export function effectiveProcessPorts(ports: Ports | undefined, linked?: LinkedPorts): Ports {
  return { ...ports, ...(linked && portsAfter(ports?.game, linked)) }
}

/** What is wrong with a port as far as this server alone tells. */
export function findPortFault(name: string, ports: Ports, linked?: LinkedPorts): TextKey | undefined {
  const derived = linked === 'arma3' && name === 'game' ? [ports.query, ports.rcon] : []
  if (![ports[name], ...derived].every(isPort)) return 'ServerSettings.errors.portInvalid'
  const own = linked === 'garrysmod' ? [ports.game] : Object.values(ports)
  return new Set(own).size < own.length ? 'ServerSettings.errors.portDoubleAllocate' : undefined
}

/** Whether another server of the agent has the port, or one that follows it. */
export function isPortTaken(
  name: string,
  ports: Ports,
  others: readonly ServerRecord[],
  linked?: LinkedPorts,
) {
  const wanted = linked === 'arma3' && name === 'game' ? [ports.game, ports.query, ports.rcon] : [ports[name]]
  const taken = others.flatMap(claimedPorts)
  return wanted.some(port => port !== undefined && taken.includes(port))
}
