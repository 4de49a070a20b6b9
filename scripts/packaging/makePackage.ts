import {
  chmodSync,
  copyFileSync,
  cpSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { findLockedPackage } from './npmPackages'
import { root } from './paths'
import { buildWindowsProgram } from './windowsProgram'
import { packZip } from './zip'

type PackagePlatform = 'linux' | 'win32'

interface Runtimes {
  /** Node.js for the system that the package is made for. */
  node: string
  /** The same version of Node.js for this system. */
  nodeHere: string
  licence?: string
}

/** What has native parts, and so lies beside the host's own file. */
const NATIVE_PACKAGES = {
  linux: ['@napi-rs/keyring', '@napi-rs/keyring-linux-x64-gnu'],
  win32: ['@napi-rs/keyring', '@napi-rs/keyring-win32-x64-msvc', '@primno/dpapi', 'node-gyp-build'],
}

/** Puts the built manager and all that it needs, except a browser, into one folder. */
export function makePackage(platform: PackagePlatform, folder: string, version: string, runtimes: Runtimes) {
  rmSync(folder, { recursive: true, force: true })
  const app = join(folder, 'app')
  for (const part of ['host', 'page'])
    cpSync(join(root, 'build', part), join(app, 'build', part), { recursive: true })
  for (const name of NATIVE_PACKAGES[platform])
    cpSync(findLockedPackage(name), join(app, 'node_modules', name), { recursive: true })
  if (runtimes.licence) copyFileSync(runtimes.licence, join(app, 'licence-node.txt'))

  // Empty: this very package starts, also when it was unpacked over an older one that had updates.
  mkdirSync(join(folder, 'updates'))
  writeFileSync(join(folder, 'updates', 'current'), '')

  const own = join(root, 'scripts', 'packaging', platform === 'linux' ? 'linux' : 'windows')
  if (platform === 'linux') {
    copyFileSync(runtimes.node, join(app, 'node'))
    chmodSync(join(app, 'node'), 0o755)
    cpSync(own, folder, { recursive: true })
    copyFileSync(join(root, 'public', 'icon.png'), join(folder, 'velmora-manager.png'))
  } else {
    const script = join(own, 'program.cjs')
    const icon = join(root, 'public', 'favicon.ico')
    writeFileSync(
      join(folder, 'Velmora Manager.exe'),
      buildWindowsProgram({ ...runtimes, script, icon, version }),
    )
  }
}

const PROGRAMS = ['velmora-manager', 'add-to-menu', 'app/node']

/** The folder as a ZIP archive, with one outer folder of this name. */
export function archivePackage(folder: string, name: string, deflate = true): Buffer {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true }).filter(entry => entry.isFile())
  const entries = files.map(file => {
    const path = join(file.parentPath, file.name)
    return [`${name}/${path.slice(folder.length + 1).replaceAll('\\', '/')}`, readFileSync(path)] as const
  })
  const isProgram = (path: string) => PROGRAMS.includes(path.slice(name.length + 1))
  return packZip(new Map(entries), { deflate, isProgram })
}
