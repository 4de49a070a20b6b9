import { isAbsolute, relative, resolve, sep } from 'node:path'

/** On Windows these are devices, whatever the ending and in every folder. */
const DEVICE = /^(con|prn|aux|nul|com[\d¹²³]|lpt[\d¹²³]|conin\$|conout\$)\s*(\.|$)/i

/** The name that a server's file gets on the operator's disk: the same on every system, as browsers choose it. */
export function toFileName(name: string): string {
  // The last kind turns parts of a name around, so that a program can look like settings.
  const allowed = name.replace(/[:*?"<>|\p{Cc}\p{Bidi_C}]/gu, '_')
  return DEVICE.test(allowed) ? `_${allowed}` : allowed
}

/**
 * Throws for a path that leads anywhere but to a file or folder below the given one. What is no file name on Windows is
 * refused on every system.
 */
export function resolveInside(folder: string, relativePath: string) {
  // On Windows, what follows a colon is a part of another file.
  if (relativePath.split(/[/\\]/).some(name => DEVICE.test(name) || /[:\0]/.test(name)))
    throw new Error(`The path "${relativePath}" names no file`)
  const path = resolve(folder, relativePath)
  const way = relative(folder, path)
  const leadsOut = way === '' || way === '..' || way.startsWith(`..${sep}`) || isAbsolute(way)
  if (isAbsolute(relativePath) || leadsOut)
    throw new Error(`The path "${relativePath}" leads out of its folder`)
  return path
}
