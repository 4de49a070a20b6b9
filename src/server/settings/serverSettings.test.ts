import { describe, expect, it } from 'vitest'
import { differingPaths } from '@/core/editing/differences'
import type { ServerEnvironment, ServerProcess, ServerRecord, ShutdownWarning } from '@/core/protocol/servers'
import { isPlainObject } from '@/core/values/isPlainObject'
import {
  configurationOf,
  mergeSettings,
  readSettings,
  type ServerFeatures,
  type ServerSettings,
} from './serverSettings'
import type { SettingsContext } from './settingsGates'

const dayz: SettingsContext = { title: 'dayz_pc', agentVersion: '1.1.58', os: 'linux', features: {} }
const sent = (record: ServerRecord, context: Partial<SettingsContext> = {}) => {
  const inContext = { ...dayz, ...context }
  return configurationOf(readSettings(record, inContext).settings, inContext)
}

it('an empty record becomes a whole one, and reading it again finds no difference', () => {
  const { settings } = readSettings({}, dayz)
  expect(settings).toMatchObject({
    environment: { log_storage: { enabled: false, maximum_keep: 7 }, eligible_for_update: true },
    process: {
      metrics_retention: 7,
      backups: { interval: 60, target: 'local' },
      lifeness_probe: { interval: 30 },
    },
    features: { queue_grace_dz: { removal: 180 }, storage_wipe: { dayz: { flag: 'full' } } },
  })
  expect(differingPaths(settings, readSettings(settings as ServerRecord, dayz).settings)).toEqual([])
})

it.each<[string, ServerRecord, Partial<SettingsContext>, object]>([
  ['a retention without sense', { process: { metrics_retention: -2 } }, {}, { metrics_retention: 7 }],
  ['half a day of metrics', { process: { metrics_retention: 2.7 } }, {}, { metrics_retention: 2 }],
  ['no grace period', { process: { grace_period: 0 } }, {}, { grace_period: 30 }],
  [
    'warnings that are off',
    { game: { notifications: { shutdown: { timer: 9 }, update_mod: null as never } } },
    {},
    { notifications: { shutdown: { timer: 9, enabled: true }, update_game: null, update_mod: null } },
  ],
  [
    'ports that follow the game port',
    { process: { ports: { game: 2302, query: 1, rcon: 1 } } },
    { title: 'arma3' },
    { ports: { game: 2302, query: 2303, rcon: 2306 } },
  ],
  [
    'words that a game takes one by one',
    { process: { launch_params: ['-a -b', ' -c '] } },
    { title: 'sdtd' },
    { launch_params: ['-a', '-b', '-c'] },
  ],
  [
    'a list of paths that was stored as text',
    { process: { backups: { filelist: '["saves","mods"]' as never } } },
    {},
    { backups: { filelist: ['saves', 'mods'] } },
  ],
  [
    'the older name of how long logs are kept',
    { environment: { log_storage: { enabled: true, maximum_days: 14, patterns: '*.log' as never } } },
    {},
    { log_storage: { enabled: true, maximum_keep: 14, patterns: ['*.log'] } },
  ],
  [
    'a streamed console where the game can have one',
    {},
    { features: { InteractiveProcess: true, ServerStreamingType: 2 } },
    { try_interactive_execution: true, streaming: { enabled: true } },
  ],
  ['a CPU mask that the record lacks', {}, {}, { affinity_mask: 0 }],
  ['a CPU mask that nobody has set', { process: { affinity_mask: -1 } }, {}, { affinity_mask: -1 }],
  [
    'the usual switches where an agent has null',
    {
      environment: { eligible_for_update: null, keep_stopped_for_chain_updates: null },
      process: { try_interactive_execution: null, streaming: { enabled: null } },
      features: { storage_wipe: { enabled: true, preprocessing: { create_backup: null } } },
    } as never,
    { features: { InteractiveProcess: true, ServerStreamingType: 2 } },
    {
      eligible_for_update: true,
      keep_stopped_for_chain_updates: true,
      try_interactive_execution: true,
      streaming: { enabled: true },
      features: { storage_wipe: { preprocessing: { stop_server: true, create_backup: true } } },
    },
  ],
  [
    'as on or off what an agent lists as 1 or 0',
    {
      process: { try_interactive_execution: 1, streaming: { enabled: 1 } } as never,
      environment: { eligible_for_update: 0 as never },
      features: {
        storage_wipe: {
          cron: 0,
          schedule: '2027-01-01 04:00:00',
          preprocessing: { create_backup: 0 },
          postprocessing: { start_server: 1 },
        },
      },
    },
    { features: { InteractiveProcess: true, ServerStreamingType: 2 } },
    {
      try_interactive_execution: true,
      streaming: { enabled: true },
      eligible_for_update: false,
      features: {
        storage_wipe: {
          schedule: '2027-01-01T04:00',
          preprocessing: { create_backup: false },
          postprocessing: { start_server: true },
        },
      },
    },
  ],
  [
    'features that the manager does not know',
    { features: { other: { a: 1 } } },
    {},
    { features: { other: { a: 1 } } },
  ],
])('sends %s', (_, record, context, configuration) => {
  expect(sent(record, context)).toMatchObject(configuration)
})

it.each([
  ['1.1.20', [], ['storage_wipe', 'target', 'metrics_retention', 'interval_backups_paths']],
  ['1.1.44', ['storage_wipe', 'target'], ['metrics_retention', 'interval_backups_paths']],
  ['1.1.49', ['storage_wipe', 'target', 'metrics_retention', 'interval_backups_paths'], []],
])('sends an agent of version %s only what it knows', (agentVersion, known, unknown) => {
  const text = JSON.stringify(sent({}, { agentVersion }))
  expect(known.filter(key => !text.includes(`"${key}"`))).toEqual([])
  expect(unknown.filter(key => text.includes(`"${key}"`))).toEqual([])
})

/** The parts of a record that the settings edit, with nothing left out: the compiler asks for whatever is new. */
type Whole<Part> = Part extends readonly unknown[]
  ? Part
  : Part extends object
    ? { [Member in keyof Part]-?: Whole<Part[Member]> }
    : Part

const warning: Whole<ShutdownWarning> = {
  enabled: true,
  timer: 60,
  interval: 10,
  message: 'Bye',
  kick: { engage: true, timer: 50, message: 'Out' },
  lock: { engage: true, timer: 40 },
}
const process: Whole<Omit<ServerProcess, 'updateWhileUp' | 'ignored_paths'>> = {
  ip: '10.0.0.2',
  ports: { game: 2302, query: 2303, rcon: 2305 },
  launch_params: ['-a'],
  rcon_password: 'rcon',
  admin_password: 'admin',
  restore_mods_on_startup: true,
  launch_on_startup: true,
  process_monitoring: true,
  affinity_mask: 3,
  priority_level: 1,
  grace_period: 60,
  metrics_retention: 14,
  streaming: { enabled: true },
  try_interactive_execution: true,
  lifeness_probe: { enabled: true, interval: 30, max_failures: 3, reset_failures: true },
  backups: {
    enabled: true,
    at_startup: true,
    interval: 60,
    maximum_keep_time: 30,
    target: 'nas',
    filelist: ['saves'],
    interval_backups_paths: ['mods'],
  },
}
const environment: Whole<Omit<ServerEnvironment, 'ignored_paths' | 'log_storage'>> = {
  metadata: { human_readable: 'Livonia' },
  priorityApiKey: 'key',
  priorityServer: 'queue',
  shutdown_mod_update: true,
  shutdown_title_update: true,
  shutdown_mod_update_ignore_serverside: true,
  keep_stopped_for_chain_updates: true,
  eligible_for_update: true,
}
const features: Whole<
  Pick<ServerFeatures, 'queue_grace_dz' | 'storage_wipe' | 'projectZomboidModReconcile'>
> = {
  queue_grace_dz: { enabled: true, on_disconnect: true, on_kick: true, removal: 60 },
  storage_wipe: {
    enabled: true,
    schedule: '0 0 4 * * *',
    cron: true,
    dayz: { flag: 'full' },
    rust: { flag: 'full', fixed_seed: 1, seed_update: true },
    preprocessing: { stop_server: true, create_backup: true },
    postprocessing: { start_server: true, disable_after_wipe: true },
  },
  projectZomboidModReconcile: { enabled: true, interval: 15 },
}

/** The settings with one value changed after the other, and where that value stands. */
function* editsOf(part: unknown, path: string[] = []): Generator<[path: string, edited: unknown]> {
  if (!isPlainObject(part)) return yield [path.join('.'), edit(part)]
  for (const [key, value] of Object.entries(part))
    for (const [where, edited] of editsOf(value, [...path, key])) yield [where, { ...part, [key]: edited }]
}
const edit = (value: unknown) =>
  typeof value === 'boolean' ? !value : Array.isArray(value) ? [...value, 'new'] : `${value}0`

it('sends every setting but the admin password, which the agent only tells', () => {
  const context = { ...dayz, features: { InteractiveProcess: true, ServerStreamingType: 2 } }
  const notifications = { shutdown: warning, update_game: warning, update_mod: warning }
  const log_storage = { enabled: true, maximum_keep: 7, patterns: ['*.log'] }
  const record = { process, environment: { ...environment, log_storage }, features, game: { notifications } }
  const { settings } = readSettings(record, context)
  const request = configurationOf(settings, context)
  const unsent = [...editsOf(settings)].filter(
    ([, edited]) => !differingPaths(request, configurationOf(edited as ServerSettings, context)).length,
  )
  expect(unsent.map(([path]) => path)).toEqual(['process.admin_password'])
})

describe('what waits for the server to go down', () => {
  const record: ServerRecord = {
    process: {
      ip: '0.0.0.0',
      ports: { game: 2302, query: 2303 },
      launch_params: ['-same'],
      updateWhileUp: {
        ip: '10.0.0.2',
        ports: { game: 2402 },
        affinity_mask: 3,
        launch_params: ['-same'],
        ignored_paths: [],
        backups: null as never,
      },
    },
  }
  it('shows in the fields, is marked, and is sent as it shows', () => {
    const { pending, settings } = readSettings(record, dayz)
    expect(pending).toEqual(['ip', 'ports.game', 'affinity_mask'])
    expect(settings.process).toMatchObject({ ip: '10.0.0.2', ports: { game: 2402, query: 2303 } })
    expect(sent(record)).toMatchObject({ ip: '10.0.0.2', affinity_mask: 3 })
    expect(sent(record)).not.toHaveProperty('updateWhileUp')
  })
  it('is no change where a save has sent what the record lacks', () => {
    expect(readSettings({ process: { updateWhileUp: { affinity_mask: 0 } } }, dayz).pending).toEqual([])
  })
})

it('says so when stored backup paths are lost', () => {
  const read = (filelist: unknown) =>
    readSettings({ process: { backups: { filelist: filelist as string[] } } }, dayz).lostBackupPaths
  expect([read('x'), read('saves'), read([])]).toEqual([true, false, false])
})

it.each([
  ['picks its next date', { schedule: '2027-02-01T04:00' }, { enabled: true, cron: false }],
  ['changes what it wipes', { dayz: { flag: 'persistence' } }, { enabled: false, cron: true }],
])('a wipe that is off and weekly meanwhile: whoever %s leaves it as %o', (_, edit, left) => {
  const settings = (wipe: ServerFeatures['storage_wipe']) =>
    readSettings({ features: { storage_wipe: wipe } }, dayz).settings
  const wipe = { enabled: true, cron: false, schedule: '2027-01-01T04:00' }
  const merged = mergeSettings({
    base: settings(wipe),
    mine: settings({ ...wipe, ...edit }),
    theirs: settings({ enabled: false, cron: true, schedule: '0 0 4 * * 1' }),
  })
  expect(merged.features.storage_wipe).toMatchObject({ ...edit, ...left })
})
