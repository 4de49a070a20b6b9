import type { SimulatedAgent } from './agent/agent'

/** What the list of DayZ servers says of the demo's. Like a player, it reaches only those that run. */
export const demoServerList = (hosts: { agent: SimulatedAgent }[]) => (address: string, port: string) => {
  const server = hosts
    .filter(({ agent }) => agent.host.publicAddress === address)
    .flatMap(({ agent }) => agent.servers)
    .find(({ isRunning, record }) => isRunning && String(record.process?.ports?.query) === port)
  if (!server) return { status: 1, error: 'Timeout has occurred' }

  const { record, gameConfig } = server
  const { players, players_max: maxPlayers, map, version } = record.a2s ?? {}
  const endpoint = { ip: address, port: record.process?.ports?.game }
  return { status: 0, result: { name: gameConfig.hostname, players, maxPlayers, map, version, endpoint } }
}
