import { describe, expect, it, vi } from 'vitest'
import { parseAffinityMask, calculateAffinityMask } from './cpuMask'
import { isNetworkInterface, parseLinuxInterfaces, parseWindowsInterfaces } from './networkInterfaces'
import { findPortFault, isPortTaken } from './serverPorts'
import { notificationTimelineSteps } from './shutdownWarnings'
import { findBackupObstacle, formatWipeScheduleForDisplay } from '../storageWipe'

it.each([
  [[0, 1, 2, 3], 15],
  [[52], 2 ** 52],
  [[53], '9007199254740992'],
  [[0, 63], '9223372036854775809'],
  [[], 0],
])('cores %j make the mask %s', (cores, mask) => {
  expect(calculateAffinityMask(cores)).toBe(mask)
  expect(parseAffinityMask(mask)).toEqual(cores)
})

it('reads a mask as agents send it', () => {
  expect([parseAffinityMask(2n ** 62n), parseAffinityMask(-1), parseAffinityMask('x')]).toEqual([
    [62],
    [],
    [],
  ])
})

describe('ports', () => {
  it.each([
    ['game', { game: 1023 }, undefined, 'portInvalid'],
    ['game', { game: '2302' as never }, undefined, 'portInvalid'],
    ['game', { game: 65_535 }, undefined, undefined],
    ['game', { game: 65_533, query: 65_534, rcon: 65_537 }, 'arma3', 'portInvalid'],
    ['query', { game: 2302, query: 2302 }, undefined, 'portDoubleAllocate'],
    ['game', { game: 27_015, query: 27_015, rcon: 27_015 }, 'garrysmod', undefined],
  ] as const)('%s of %j (%s): %s', (name, ports, linked, fault) => {
    expect(findPortFault(name, ports, linked)).toBe(fault && `ServerSettings.errors.${fault}`)
  })

  it('are taken by any port that another server has or waits for', () => {
    const others = [{ process: { ports: { game: 2303 }, updateWhileUp: { ports: { rcon: 2402 } } } }, {}]
    const ports = { game: 2302, query: 2303, rcon: 2306 }
    expect(isPortTaken('game', ports, others)).toBe(false)
    expect(isPortTaken('game', ports, others, 'arma3')).toBe(true)
    expect(isPortTaken('query', ports, others)).toBe(true)
    expect(isPortTaken('game', { game: 2402 }, others)).toBe(true)
  })
})

it.each([
  ['10.0.0.255', true],
  ['010.0.0.1', true],
  ['10.0.0.256', false],
  ['10.0.0', false],
  ['::', true],
  ['::1', true],
  ['fe80::1%eth0', true],
  ['1::%eth0', false],
  ['::ffff:10.0.0.1', true],
  ['1:2:3:4:5:6:7:8', true],
  ['1:2:3:4:5:6:7', false],
  ['1::2::3', false],
  [':1', false],
])('%s as a network interface: %s', (address, isOne) => {
  expect(isNetworkInterface(address)).toBe(isOne)
})

it('finds the IPv4 addresses of a host', () => {
  const linux = 'lo UNKNOWN 127.0.0.1/8 ::1/128\neth0 UP 10.0.0.2/24 10.0.0.3/24 fe80::1/64\n'
  expect(parseLinuxInterfaces(linux).map(({ name, ip }) => `${name} ${ip}`)).toEqual([
    ...['eth0 10.0.0.2', 'eth0 10.0.0.3'],
  ])
  const windows = '"InterfaceAlias","IPAddress"\r\n"Ethernet","10.0.0.2"\r\n"Loopback","127.0.0.1"\r\n'
  expect(parseWindowsInterfaces(windows)).toEqual([{ name: 'Ethernet', ip: '10.0.0.2' }])
})

it.each([
  [
    { timer: 120, kick: { engage: true, timer: 60 }, lock: { engage: true, timer: 60 } },
    'start lock:60 kick:60 stop',
  ],
  [{ timer: 120, kick: { engage: true, timer: 150 } }, 'start stop kick:-30'],
  [{ timer: -5, lock: { engage: false, timer: 3 } }, 'start stop'],
])('the steps before a stop with %j', (warning, steps) => {
  const text = notificationTimelineSteps(warning).map(({ kind, left }) =>
    left === undefined ? kind : `${kind}:${left}`,
  )
  expect(text.join(' ')).toBe(steps)
})

it('shows a stored wipe as an operator reads it', () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  const skipped = '2026-03-29T02:30' // by its clocks, which go forward then
  expect(['', '0 0 4 * * 1', '2026-01-05T04:00', skipped].map(formatWipeScheduleForDisplay)).toEqual([
    ...['—', '0 0 4 * * 1', 'Jan 5, 2026 04:00', 'Mar 29, 2026 02:30'],
  ])
  vi.unstubAllEnvs()
})

it.each([
  [{}, undefined, 'ServerBackups.alerts.notEnabledHint'],
  [{}, { enabled: false, filelist: ['saves'] }, 'ServerBackups.alerts.notEnabledHint'],
  [
    {},
    { enabled: true, filelist: [], interval_backups_paths: ['saves'] },
    'ServerSettings.backups.documentation',
  ],
  [{}, { enabled: true, filelist: ['saves'] }, undefined],
  [{ preprocessing: { create_backup: 0 as never } }, undefined, undefined], // as some agents list it
])('before the wipe %j with the backups %j: %s', (wipe, backups, obstacle) => {
  expect(findBackupObstacle(wipe, backups)).toBe(obstacle)
})
