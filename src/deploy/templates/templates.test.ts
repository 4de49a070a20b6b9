import { expect, it } from 'vitest'
import { textFromBase64 } from '@/core/values/base64'
import { dravelConfiguration, missingMember, readDravelConfig, type DravelConfig } from './dravelConfig'
import { modsOfServer, recoveryCodeFor, workshopId } from './templateMods'

const dravel: DravelConfig & { debug: object } = {
  debug: {},
  general: { logrotate: true, keep_logs: 5 },
  backup: { scheduled: true, scheduled_interval: 3600, keep_time: 0 },
  server: { launch_parameters: '' },
  process: { affinity: { enabled: false, mask: 15 } },
  mods: [],
  torvex: { service_api_key: 'key' },
}

it('reads a dravel.cfg only when it is whole', () => {
  const { debug: _, ...withoutDebug } = dravel
  const texts = [JSON.stringify(withoutDebug), 'null', '{', JSON.stringify({ ...dravel, torvex: undefined })]
  expect(texts.map(text => !!readDravelConfig(text))).toEqual([false, false, false, true])
  expect(missingMember(dravel)).toBeUndefined()
  expect(missingMember({ ...dravel, torvex: undefined })).toBe('torvex')
})

it('takes the settings of a dravel.cfg over in the units of the agent', () => {
  const created = { process: { ports: { game: 2302 }, rcon_password: 'new', launch_params: ['-dologs'] } }
  expect(dravelConfiguration(dravel, created, '1.1.48')).toEqual({
    ip: undefined,
    ports: { game: 2302 },
    rcon_password: 'new',
    launch_params: ['-dologs'],
    affinity_mask: -1,
    backups: {
      at_startup: false,
      enabled: true,
      filelist: ['mpmissions', 'profiles'],
      interval: 60,
      maximum_keep_time: 7,
    },
    priorityApiKey: 'key',
    priorityServer: undefined,
    log_storage: { enabled: true, maximum_keep: 5 },
    launch_on_startup: false,
    process_monitoring: false,
    restore_mods_on_startup: false,
  })
})

it('copies the workshop mods of a server in their load order, and names what it leaves', () => {
  const mods = [
    { mod_id: '222', folder: '@B', level: 1 },
    { mod_id: 'local', folder: '@Mine', level: 2 },
    { mod_id: 111, folder: '@A', level: 0, server_mod: true },
  ]
  expect(modsOfServer(mods, 'steam')).toMatchObject([
    { id: 111, isServerMod: true, obstacle: undefined },
    { id: '222', obstacle: undefined },
    { id: 'local', obstacle: 'localMod' },
  ])
  expect(modsOfServer([{ mod_id: '5965550624120151' }], 'arma_platform')).toMatchObject([
    { obstacle: 'otherPlatform' },
  ])
  expect(modsOfServer([{ mod_id: 2081 }], 'umod')).toMatchObject([{ obstacle: 'plugIn' }])
  expect(['12', 12, '1a', -1, null].map(workshopId)).toEqual([12, 12, undefined, undefined, undefined])
})

it('the recovery code is a share code of the mods that have a workshop id', () => {
  const mod = { title: 'Ünit', isServerMod: true, reason: '' }
  const code = recoveryCodeFor('new', [
    { ...mod, id: 'x', order: 0 },
    { ...mod, id: 7, order: 4 },
  ])!
  expect(JSON.parse(textFromBase64(code))).toEqual({
    version: 1,
    title: 'Recovery: new',
    ecosystem: 'steam',
    mods: [{ mod_id: 7, title: 'Ünit', folder: 'unknown', level: 4, server_mod: true }],
  })
  expect(recoveryCodeFor('new', [{ ...mod, id: 'x', order: 0 }])).toBeUndefined()
})
