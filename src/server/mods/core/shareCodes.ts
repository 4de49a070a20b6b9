import type { ModId } from '@/core/protocol/mods'
import type { ServerModEntry } from '@/core/protocol/servers'
import { textFromBase64, toBase64 } from '@/core/values/base64'
import { writeExactJson } from '@/core/values/exactNumbers'
import { isPlainObject } from '@/core/values/isPlainObject'

export const SHARE_CODE_VERSION = 1

export interface SharedMod {
  mod_id: ModId
  title: string
  folder?: string
  /** Not in a list of bare ids. */
  level?: number
  server_mod?: boolean
}

/** A Base64 text of JSON: what the mods of a server are, in their order and groups. */
export function writeShareCode(
  title: string,
  mods: readonly ServerModEntry[],
  nameOf: (mod: ServerModEntry) => string,
): string {
  const document = {
    version: SHARE_CODE_VERSION,
    title,
    ecosystem: 'steam',
    mods: mods.map(mod => ({
      mod_id: mod.mod_id,
      title: nameOf(mod),
      folder: mod.folder,
      level: mod.level,
      server_mod: mod.server_mod === undefined ? undefined : !!mod.server_mod,
    })),
  }
  return toBase64(new TextEncoder().encode(writeExactJson(document, '  ')))
}

type ShareCodeFault =
  | { fault: 'shareCodeParseError' | 'shareCodeInvalidStructure' | 'shareCodeEcosystemMismatch' }
  | { fault: 'shareCodeInvalidMods' }
  | { fault: 'shareCodeVersionMismatch'; actual: string }

export interface ShareCode {
  title: string
  mods: SharedMod[]
  /** Holds what couldn't be installed while a server was deployed: it adds to the mods that are there. */
  isRecovery: boolean
  /** Ids of a recovery code that no workshop item can have. */
  skipped: string[]
}

export function readShareCode(text: string): ShareCode | ShareCodeFault {
  let found: unknown
  try {
    found = JSON.parse(textFromBase64(text.trim()))
  } catch {
    return { fault: 'shareCodeParseError' }
  }
  if (typeof found !== 'object' || found === null) return { fault: 'shareCodeInvalidStructure' }
  const { version, title, ecosystem, mods } = found as Record<string, unknown>
  if (version !== SHARE_CODE_VERSION)
    return { fault: 'shareCodeVersionMismatch', actual: version ? String(version) : 'undefined' }
  if (ecosystem !== 'steam') return { fault: 'shareCodeEcosystemMismatch' }

  const name = typeof title === 'string' ? title : ''
  const isRecovery = name.startsWith('Recovery: ')
  if (!Array.isArray(mods)) return { fault: 'shareCodeInvalidMods' }
  const isUsable = (mod: unknown) => isSharedMod(mod)
  if (!isRecovery && !mods.every(isUsable)) return { fault: 'shareCodeInvalidMods' }
  return {
    title: name,
    isRecovery,
    mods: mods.filter(isUsable).map(mod => ({
      ...mod,
      title: String(mod.title || mod.folder || mod.mod_id),
      server_mod: !!mod.server_mod,
    })),
    skipped: mods.filter(mod => !isUsable(mod)).map(mod => String(mod?.mod_id ?? mod?.title ?? mod)),
  }
}

function isSharedMod(mod: unknown): mod is SharedMod {
  if (!isPlainObject(mod)) return false
  const { mod_id: id, level, server_mod } = mod
  const isId = (typeof id === 'number' && Number.isSafeInteger(id) && id > 0) || /^\d+$/.test(textOf(id))
  return (
    isId &&
    (level === undefined || Number.isInteger(level)) &&
    (!server_mod || server_mod === true || server_mod === 1) // some agents list 1 or 0
  )
}
const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** Workshop ids and links to items, parted by line ends, semicolons or commas; each id once. */
export const parseCleartextIds = (text?: string | null): string[] => [
  ...new Set((text ?? '').split(/[\n;,]+/).flatMap(piece => extractWorkshopId(piece) ?? [])),
]

export function extractWorkshopId(piece: string): string | undefined {
  const text = piece.trim()
  return /^\d+$/.test(text) ? text : /[?&]id=(\d+)/i.exec(text)?.[1]
}

export const formatCleartextIds = (ids?: readonly (ModId | null | undefined)[]) =>
  (ids ?? [])
    .map(id => String(id ?? '').trim())
    .filter(id => /^\d+$/.test(id))
    .join(';')
