import { execFileSync } from 'node:child_process'
import { expect, it } from 'vitest'
import { generateLifecycleHookTemplate, hookFileName } from './lifecycleHooks'

it.each([
  ['started', 'ps1', undefined, 'lifecycle.started.ps1', 'NON-BLOCKING', 'TX_SERVER_PID'],
  ['crashed', 'bat', 3, 'lifecycle.crashed-3.bat', 'BLOCKING', 'TX_RUNTIME'],
  ['pre-start', 'py', 0, 'lifecycle.pre-start.py', 'BLOCKING', 'TX_GAME_HOST'],
] as const)('a script for %s in %s', (hook, type, index, name, mode, lastVariable) => {
  expect(hookFileName(hook, type, index)).toBe(name)
  const script = generateLifecycleHookTemplate(hook, type)
  expect(script).toContain(`- ${hook} (${mode})`)
  expect(script.match(/TX_\w+(?= - )/g)?.at(-1)).toBe(lastVariable)
  expect(script).not.toContain('\r')
})

it.skipIf(process.platform === 'win32')('the shell script runs as it stands', () => {
  const script = generateLifecycleHookTemplate('stopped', 'sh')
  const env = { TX_SERVER_ROOT: '/srv/a b', TX_SERVER_ID: 'dayz', TX_TITLE: 'dayz_pc' }
  expect(execFileSync('sh', ['-c', script], { env, encoding: 'utf8' })).toBe(
    'Server Root: /srv/a b\nServer ID: dayz\nGame Title: dayz_pc\n',
  )
})
