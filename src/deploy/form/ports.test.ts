import { expect, it } from 'vitest'
import type { ServerRecord } from '@/core/protocol/servers'
import { findPortFault, linkPorts, occupiedPorts, portRulesOf, proposePorts, type Ports } from './ports'

const ports = (game: number | null, query: number | null, rcon: number | null): Ports => ({
  game,
  query,
  rcon,
})
const NEW = '1.1.60'
const OLD = '1.1.50'

it.each([
  ['dayz_pc', NEW, [], [2302, 2303, 2305]],
  ['dayz_pc', NEW, [2303], [2402, 2403, 2405]],
  ['dayz_pc', NEW, [2300], [2402, 2403, 2405]],
  ['dayz_pc', NEW, [2301, 2304], [2302, 2303, 2305]],
  ['scum', NEW, [], [2302, 2304, 2305]],
  ['scum', NEW, [2304], [2402, 2404, 2405]],
  ['rust_pc', NEW, [], [10_002, 10_003, 10_005]],
  ['satisfactory', NEW, [], [7779, 7780, 7782]],
  ['arma3', NEW, [], [2302, 2303, 2306]],
  ['arma3', NEW, [2306], [2312, 2313, 2316]],
  ['arma3', OLD, [], [2304, 2305, 2307]],
  ['garrysmod', NEW, [27_015, 27_016], [27_017, 27_017, 27_017]],
  ['garrysmod', OLD, [], [27_017, 27_018, 27_020]],
  [null, NEW, [], [2302, 2303, 2305]],
])('%s on an agent of %s beside %j gets %j', (title, version, taken, [game, query, rcon]) => {
  expect(proposePorts(portRulesOf(title, version), new Set(taken))).toEqual({ game, query, rcon })
})

it('counts as occupied what a server gets at its next stop, and the port of the agent itself', () => {
  const servers: ServerRecord[] = [
    { process: { ports: { game: 2302, query: 2303 }, updateWhileUp: { ports: { game: 2402 } } } },
    { process: { ports: null as never, updateWhileUp: { ports: { game: 2502 } } } },
    { process: { ports: { game: 2602 }, updateWhileUp: { ports: null as never } } },
    {},
  ]
  expect([...occupiedPorts(servers, 8090)]).toEqual([2302, 2303, 2402, 2502, 2602, 8090])
})

it('linked ports follow the game port, and have none without it', () => {
  const arma = portRulesOf('arma3', NEW)
  expect(linkPorts(ports(2402, 1, 1), arma)).toEqual(ports(2402, 2403, 2406))
  expect(linkPorts(ports(null, 1, 1), arma)).toEqual(ports(null, null, null))
  expect(linkPorts(ports(2402, 1, 2), portRulesOf('arma3', OLD))).toEqual(ports(2402, 1, 2))
})

it.each([
  ['dayz_pc', ports(2302, 2303, 2305), undefined],
  ['dayz_pc', ports(2302, 2303, 2500), 'occupied'],
  ['dayz_pc', ports(2302, 2302, 2305), 'occupied'],
  ['dayz_pc', ports(1023, 2303, 2305), 'invalid'],
  ['dayz_pc', ports(2302.5, 2303, 2305), 'invalid'],
  ['dayz_pc', ports(2302, null, 2305), 'invalid'],
  ['dayz_pc', ports(2302, 65_536, 2305), 'invalid'],
  ['scum', ports(2302, 2303, 2305), 'scum'],
  ['rust_pc', ports(9999, 10_003, 10_005), 'rust'],
  ['rust_pc', ports(10_002, 10_003, 9999), undefined],
  ['garrysmod', ports(27_015, 27_015, 27_015), undefined],
])('%s on %j: %s', (title, chosen, fault) => {
  expect(findPortFault(chosen, portRulesOf(title, NEW), new Set([2500]))).toBe(fault)
})
