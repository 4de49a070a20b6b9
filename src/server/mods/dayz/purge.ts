import type { ServerModEntry } from '@/core/protocol/servers'
import { namesOf, type Separator } from '@/core/servers/serverFiles'

/** Whether a mod's folder lies safely inside the server's own: only then may it be deleted with the mod. */
export function isOwnFolder(folder: unknown, separator: Separator): folder is string {
  if (typeof folder !== 'string' || !folder.trim() || /^([\\/]|[a-z]:)/i.test(folder.trim())) return false
  const names = namesOf(folder, separator)
  return names.length > 0 && names.every(name => !/^\.{0,2}$/.test(name.trim()))
}

/** Whether another mod lies in the folder, in one inside it or around it. */
export function isFolderInUse(folder: string, mods: readonly ServerModEntry[], separator: Separator) {
  const pathOf = (text = '') => `${namesOf(text, separator).join('/').toLowerCase()}/`
  const path = pathOf(folder)
  return mods.some(mod => pathOf(mod.folder).startsWith(path) || path.startsWith(pathOf(mod.folder)))
}
