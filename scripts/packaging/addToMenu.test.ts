/*
 * Runs the real `add-to-menu` script in a folder whose name is full of characters special to
 * shells and desktop files, then checks that the written entry still leads back to that folder.
 */
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'

it.runIf(process.platform === 'linux')('the menu finds the manager in a folder of any name', () => {
  const data = mkdtempSync(join(tmpdir(), 'velmora-menu-'))
  const folder = join(data, '50% "new" $HOME `id` C:\\new')
  mkdirSync(folder)
  copyFileSync('scripts/packaging/linux/add-to-menu', join(folder, 'add-to-menu'))
  writeFileSync(join(folder, 'velmora-manager'), 'printf %s "$0"')
  // With this data folder the user's own menu stays untouched.
  execFileSync('sh', [join(folder, 'add-to-menu')], { env: { ...process.env, XDG_DATA_HOME: data } })

  const entry = readFileSync(join(data, 'applications', 'velmora-manager.desktop'), 'utf8')
  // Undoes the escapes of the entry: `50%%` becomes `50%`, and a doubled backslash a single one.
  const valueOf = (key: string) =>
    entry.split(`\n${key}=`)[1]!.split('\n')[0]!.replaceAll('\\\\', '\\').replaceAll('%%', '%')
  expect(valueOf('Icon')).toBe(join(folder, 'velmora-manager.png'))
  // Within quotes a shell reads the same characters as a desktop does.
  expect(execFileSync('sh', ['-c', valueOf('Exec')], { encoding: 'utf8' })).toBe(
    join(folder, 'velmora-manager'),
  )
  rmSync(data, { recursive: true })
})
