import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Data, NtExecutable, NtExecutableResource, Resource } from 'resedit'

const RAW_DATA = 10
const WITHOUT_CONSOLE = 2
const ENGLISH = 1033
const UNICODE = 1200
/** Node.js looks for a script inside of itself when the digit at the end is a 1. */
const FUSE = 'NODE_SEA_FUSE_fce680ab2cc467b6e072b8b5df1996b2:'

interface WindowsProgram {
  /** Node.js for Windows. */
  node: string
  /** The same version of Node.js for this system. */
  nodeHere: string
  script: string
  icon: string
  version: string
}

/** Node.js with a script inside, as a program that opens no console and bears the manager's icon. */
export function buildWindowsProgram({ node, nodeHere, script, icon, version }: WindowsProgram): Buffer {
  const program = NtExecutable.from(readFileSync(node), { ignoreCert: true })
  program.newHeader.optionalHeader.subsystem = WITHOUT_CONSOLE

  const resources = NtExecutableResource.from(program)
  const { entries } = resources
  const compiled = compileScript(nodeHere, script)
  entries.push({ type: RAW_DATA, id: 'NODE_SEA_BLOB', lang: ENGLISH, codepage: UNICODE, bin: compiled })
  const images = Data.IconFile.from(readFileSync(icon)).icons.map(({ data }) => data)
  Resource.IconGroupEntry.replaceIconsForResource(entries, 1, ENGLISH, images)
  describe(version).outputToResourceEntries(entries)
  resources.outputResource(program)

  const bytes = Buffer.from(program.generate())
  const fuse = bytes.indexOf(FUSE)
  if (fuse < 0) throw new Error('This Node.js takes no script inside')
  bytes.write('1', fuse + FUSE.length)
  return bytes
}

function describe(version: string) {
  const info = Resource.VersionInfo.createEmpty()
  const name = 'Velmora Manager'
  info.lang = ENGLISH
  info.setFileVersion(version)
  info.setProductVersion(version)
  info.setStringValues(
    { lang: ENGLISH, codepage: UNICODE },
    { ProductName: name, FileDescription: name, InternalName: name, OriginalFilename: `${name}.exe` },
  )
  return info
}

function compileScript(node: string, script: string): ArrayBuffer {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-program-'))
  try {
    const config = join(folder, 'config.json')
    const output = join(folder, 'script')
    writeFileSync(config, JSON.stringify({ main: script, output, disableExperimentalSEAWarning: true }))
    execFileSync(node, ['--experimental-sea-config', config], { stdio: 'ignore' })
    return new Uint8Array(readFileSync(output)).buffer
  } finally {
    rmSync(folder, { recursive: true })
  }
}
