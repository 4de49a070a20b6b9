import { readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

/** Running managers put a file of this name, ended by their process id, into folders that they share. */
export const INSTANCE_MARK = '.instance-'

export function markInUse(folder: string) {
  return writeFile(join(folder, INSTANCE_MARK + process.pid), '')
}

/** Marks of managers that have crashed don't count. */
export async function isInUse(folder: string) {
  const marks = (await readdir(folder)).filter(name => name.startsWith(INSTANCE_MARK))
  return marks.some(mark => isRunning(Number(mark.slice(INSTANCE_MARK.length))))
}

export function isRunning(pid: number) {
  try {
    process.kill(pid, 0) // signal 0 only asks
    return true
  } catch (cause) {
    return (cause as NodeJS.ErrnoException).code === 'EPERM'
  }
}
