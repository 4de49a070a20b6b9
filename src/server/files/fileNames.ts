import type { Separator } from '@/core/servers/serverFiles'

const FORBIDDEN = [...'<>:"/\\|?*']

/** Why a new file or folder can't have this name; nothing for a good one. */
export function findNameFault(name: string, kind: 'File' | 'Folder'): string | undefined {
  if (FORBIDDEN.some(character => name.includes(character)))
    return `${kind} name cannot contain: ${FORBIDDEN.join(' ')}`
  return isOnlyDots(name) ? `"${name}" is no name` : undefined
}

const isOnlyDots = (name: string) => name === '.' || name === '..'

/** Whether something can be renamed to this: hosts differ in what else they allow. */
export const isPossibleName = (name: string, separator: Separator) =>
  !isOnlyDots(name) && !name.includes('/') && !name.includes(separator)

/** What a copy is called at first. */
export function copyNameOf(name: string) {
  const dot = name.lastIndexOf('.')
  return dot > 0 ? `${name.slice(0, dot)} - Copy${name.slice(dot)}` : `${name} - Copy`
}
