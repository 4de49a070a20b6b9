/*
 * Puts one sparse record through three agent versions, so that kept values, filled gaps and
 * version-bound keys can be compared.
 */
import { expect, it } from 'vitest'
import { firstConfiguration } from './firstConfiguration'

it('keeps what the agent chose and sends an older one only the keys that it knows', () => {
  const record = { process: { ports: { game: 2302 }, launch_params: ['-x'] }, environment: {} }
  const [v44, v48, v49] = ['1.1.44', '1.1.48', '1.1.49'].map(version => firstConfiguration(record, version))
  expect(v44).toMatchObject({
    ports: { game: 2302 },
    launch_params: ['-x'],
    log_storage: { maximum_keep: 7 },
  })
  // 1.1.44 lies just below the limit of 1.1.45, and 1.1.48 between that and 1.1.49.
  expect(v44).not.toHaveProperty('try_interactive_execution')
  expect(v48).toHaveProperty('try_interactive_execution', true)
  expect(v48!.backups).not.toHaveProperty('interval_backups_paths')
  expect(v49!.backups).toHaveProperty('interval_backups_paths', [])
})
