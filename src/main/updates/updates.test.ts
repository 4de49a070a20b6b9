/*
 * Runs the updater from check to restart against a simulated release feed and real package
 * folders, and judges it by the events it sends, the pointer file and the folders left on disk.
 * Each test publishes a release, builds an updater with `open` and drives it through `ask`. The
 * order matters: a download needs an earlier check that found a newer version, and an install
 * needs a finished download. Server and temporary folder are made anew for each test, so tests
 * share only the packed archive.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { packZip } from '../../../scripts/packaging/zip'
import { OutsideServices } from '../../../simulator/outside'
import { publishRelease } from '../../../simulator/services/updateFeed'
import type { UpdateEvent } from '../../bridge/channels'
import { INSTANCE_MARK } from '../files/instanceMarks'
import { openInstallation } from './installation'
import { createUpdates, type UpdatesContext } from './updates'

let outside: OutsideServices
let folder: string
let packageDir: string

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
  outside = await new OutsideServices().start()
  folder = await mkdtemp(join(tmpdir(), 'velmora-updates-'))
  packageDir = join(folder, 'Velmora Manager')
  await mkdir(join(packageDir, 'updates'), { recursive: true })
  // `openInstallation` takes a package for an update when this file lies beside it, and `pointer`
  // below rejects without it.
  await writeFile(join(packageDir, 'updates', 'current'), '')
})
afterEach(async () => {
  vi.restoreAllMocks()
  await outside.stop()
  await rm(folder, { recursive: true })
})

function pack(files: Record<string, string>) {
  const entries = Object.entries(files).map(([path, text]) => [path, Buffer.from(text)] as const)
  return packZip(new Map(entries), { deflate: true })
}

/**
 * `unpack` drops the outer folder, and `add` then demands the Linux program by this exact name, so
 * renaming the first entry makes each download fail.
 */
const goodArchive = pack({
  'velmora-manager/velmora-manager': 'program',
  'velmora-manager/app/page': 'new page',
})

/**
 * The options are spread last, so an explicit `installation: undefined` replaces the default and
 * stands for a development build.
 */
function open(options: Partial<UpdatesContext> = {}) {
  const events: UpdateEvent[] = []
  const restart = vi.fn()
  const { answers } = createUpdates({
    version: '1.9.0',
    platform: 'linux',
    installation: openInstallation(packageDir, 'linux'),
    addresses: { originOf: () => outside.url },
    updateHost: () => 'updates.example',
    send: event => events.push(event),
    announce: () => {},
    restart,
    ...options,
  })
  /** Tells the host something, as the page does, and gives the event with which it has ended. */
  async function ask(channel: 'check_for_update' | 'download_update' | 'install_update') {
    // Outcomes of earlier requests on the same updater must not count for this one.
    const before = events.length
    answers[channel]()
    const isOutcome = ({ event }: UpdateEvent) => event !== 'querying' && event !== 'progress'
    // The three answers return nothing to wait for, so the events are polled. A successful install
    // sends no event and shows only in `restart`; `ask` then gives undefined. Once `restart` was
    // called, a further `ask` no longer waits.
    await vi.waitFor(() =>
      expect(events.slice(before).some(isOutcome) || restart.mock.calls.length > 0).toBe(true),
    )
    return events.slice(before).find(isOutcome)
  }
  return { answers, events, restart, ask }
}

const pointer = () => readFile(join(packageDir, 'updates', 'current'), 'utf8')
const updates = async () => (await readdir(join(packageDir, 'updates'))).filter(name => name !== 'current')

it('installs a newer version beside the running one, which stays as it was', async () => {
  publishRelease(outside, '1.10.0', goodArchive, 'linux')
  const { ask, events, restart } = open()
  // Numbers are compared as numbers: 10 comes after 9, though as plain text "1.10.0" would sort
  // before "1.9.0".
  expect(await ask('check_for_update')).toMatchObject({ event: 'available', update: { version: '1.10.0' } })
  expect(outside.requests[0]!.headers['user-agent']).toBe('com.torvex.velmora.manager.linux 1.9.0')

  expect(await ask('download_update')).toMatchObject({ event: 'downloaded', update: { version: '1.10.0' } })
  expect(events).toContainEqual({ event: 'progress', progress: { percent: 100 } })
  expect(await pointer()).toBe('')
  expect(restart).not.toHaveBeenCalled()

  await ask('install_update')
  expect(restart).toHaveBeenCalledOnce()
  const installed = join(packageDir, 'updates', await pointer())
  expect(await readFile(join(installed, 'app', 'page'), 'utf8')).toBe('new page')
})

it('removes old updates that no manager runs, and never goes back to an older one', async () => {
  const add = async (name: string, runsIn: number) => {
    await mkdir(join(packageDir, 'updates', name))
    await writeFile(join(packageDir, 'updates', name, INSTANCE_MARK + runsIn), '')
  }
  // Linux process numbers end far below 2 ** 30 = 1073741824, so this mark belongs to no running
  // process, while the parent process in the next line is alive.
  await add('1.9.1-gone', 2 ** 30)
  await add('1.9.2-runs', process.ppid)
  // No process runs this one either; it stays only because the pointer names it.
  await add('1.11.0-next', 2 ** 30)
  await writeFile(join(packageDir, 'updates', 'current'), '1.11.0-next')

  publishRelease(outside, '1.10.0', goodArchive, 'linux')
  // Started from inside `updates`, the installation goes two folders up to find its home, and so
  // works on the same `updates` folder.
  const { ask } = open({ installation: openInstallation(join(packageDir, 'updates', '1.9.2-runs'), 'linux') })
  await ask('check_for_update')
  await ask('download_update')
  expect(await updates()).toEqual([expect.stringMatching('1.10.0-'), '1.11.0-next', '1.9.2-runs'])
  await ask('install_update')
  // `activate` compares 1.11.0 with 1.10.0, finds the pointer's version newer and leaves it, yet
  // the restart still follows.
  expect(await pointer()).toBe('1.11.0-next')
})

it.each<[string, (archivePath: string) => unknown, string]>([
  ['was changed on the way', path => (outside.replies[path] = { body: pack({ 'a/b': '' }) }), 'damaged'],
  [
    'is larger than the release says',
    path => (outside.replies[path] = { body: Buffer.concat([goodArchive, goodArchive]) }),
    'larger',
  ],
  ['has gone', path => delete outside.replies[path], '404'],
])('installs nothing when the archive %s, and can try again', async (_case, spoil, message) => {
  const { files } = publishRelease(outside, '1.10.0', goodArchive, 'linux')
  const { ask } = open()
  await ask('check_for_update')
  // Spoiled only after the check, so the offer keeps the size and sum of the good archive. The
  // small foreign archive passes the size limit and fails on its sum; the doubled one fails as
  // soon as more bytes arrive than announced.
  spoil(`GET /manager/latest/linux/${files[0]!.name}`)
  expect(await ask('download_update')).toMatchObject({ error: { message: expect.stringContaining(message) } })
  expect(await ask('install_update')).toMatchObject({ event: 'error' })
  expect([await updates(), await pointer()]).toEqual([[], ''])

  publishRelease(outside, '1.10.0', goodArchive, 'linux')
  // No second check is needed, because a failed download leaves the offer in place.
  expect(await ask('download_update')).toMatchObject({ event: 'downloaded' })
})

it.each([
  [
    'leads out of its folder',
    pack({ 'velmora-manager/../../../outside': 'x', 'velmora-manager/velmora-manager': '' }),
  ],
  ['holds no manager', pack({ 'velmora-manager/readme': '' })],
  ['is no archive', Buffer.from('not an archive')],
])('unpacks nothing that %s', async (_case, archive) => {
  // The release describes this very archive, so size and sum agree and the failure comes from
  // unpacking or from the search for the program.
  publishRelease(outside, '1.10.0', archive, 'linux')
  const { ask } = open()
  await ask('check_for_update')
  expect(await ask('download_update')).toMatchObject({ event: 'error' })
  expect(await updates()).toEqual([])
  // Without its outer folder the first path is `../../../outside`, which from `updates/<name>`
  // would land right here, beside the package.
  expect(await readdir(folder)).toEqual(['Velmora Manager'])
})

it('looks again after a look without a network, of which nobody is told', async () => {
  const { answers, events, ask } = open()
  expect(await answers['updater:check-adhoc']()).toMatchObject({ ok: false })
  publishRelease(outside, '1.10.0', goodArchive, 'linux')
  expect(await ask('check_for_update')).toMatchObject({ event: 'available' })
  // The failed look adds only its 'querying': a check, unlike a download or install, sends no
  // 'error' event.
  expect(events.map(({ event }) => event)).toEqual(['querying', 'querying', 'available'])
})

it('takes updates over HTTPS only', async () => {
  const { answers } = open({ addresses: { originOf: host => `http://${host}` } })
  // The address is refused before `fetch` is called, so no request goes out.
  expect(await answers['updater:check-adhoc']()).toEqual({ ok: false, error: 'Updates come over HTTPS only' })
})

it('follows the operating region from one check to the next', async () => {
  publishRelease(outside, '1.9.0', goodArchive, 'win32')
  let host = 'world.example'
  const originOf = vi.fn(() => outside.url)
  const { ask } = open({ platform: 'win32', updateHost: () => host, addresses: { originOf } })
  expect(await ask('check_for_update')).toMatchObject({ event: 'none-available' })
  host = 'gateway.example'
  await ask('check_for_update')
  // The feed is set up again only when the host differs from that of the last check; the same host
  // twice would give a single call.
  expect(originOf.mock.calls).toEqual([['world.example'], ['gateway.example']])
  expect(console.log).toHaveBeenCalledWith('[AutoUpdater] Checking for update via:', 'gateway.example')
})

it('checks in a development build only when asked directly', async () => {
  publishRelease(outside, '1.10.0', goodArchive, 'linux')
  const { answers, events } = open({ installation: undefined })
  answers.check_for_update()
  // A check sends 'querying' before it first waits, so one that had started would already show
  // here.
  expect(events).toEqual([])
  expect(await answers['updater:check-adhoc']()).toEqual({
    ok: true,
    currentVersion: '1.9.0',
    isUpdateAvailable: true,
    availableVersion: '1.10.0',
  })
})

it('has no feed for other systems', async () => {
  const { answers } = open({ platform: 'freebsd' })
  // This reply is given without a check, so it carries `skipped` and a reason instead of an error.
  expect(await answers['updater:check-adhoc']()).toEqual({
    ok: false,
    skipped: true,
    reason: 'No generic update feed configured for platform: freebsd',
  })
})
