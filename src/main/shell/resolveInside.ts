import { isAbsolute, relative, resolve, sep } from 'node:path'

/** On Windows these are devices or parts of other files, whatever the ending and in every folder. */
const NO_FILE_NAME = /^(con|prn|aux|nul|com[\d¹²³]|lpt[\d¹²³]|conin\$|conout\$)\s*(\.|$)|[:\0]/i

/**
 * Throws for a path that leads anywhere but to a file or folder below the given one. What is no file name on Windows is
 * refused on every system.
 */
export function resolveInside(folder: string, relativePath: string) {
  if (relativePath.split(/[/\\]/).some(name => NO_FILE_NAME.test(name)))
    throw new Error(`The path "${relativePath}" names no file`)
  const path = resolve(folder, relativePath)
  const way = relative(folder, path)
  const leadsOut = way === '' || way === '..' || way.startsWith(`..${sep}`) || isAbsolute(way)
  if (isAbsolute(relativePath) || leadsOut)
    throw new Error(`The path "${relativePath}" leads out of its folder`)
  return path
}
