import { asMembers, readModDetails } from '@/core/mods/modReply'
import type { ServerModEntry } from '@/core/protocol/servers'
import { parseJson } from '@/core/values/parseJson'

/**
 * One workshop item of Project Zomboid can carry several mods, each with an id of its own: its subitems. Agents have
 * written them in many ways.
 */
const NAMES = ['subitems', 'sub_items', 'subItems', 'SubItems', 'mod_ids', 'modIds']

/** A list, its JSON text, or ids parted by semicolons, commas or line ends. An id is never a mere number. */
export function parseSubitemList(value: unknown): string[] {
  if (typeof value === 'string') {
    const text = value.trim()
    return text.startsWith('[') ? parseSubitemList(parseJson(text)) : idsIn(text.split(/[;,\n\r]+/))
  }
  return Array.isArray(value) ? [...new Set(idsIn(value))] : []
}

const idsIn = (pieces: readonly unknown[]) =>
  pieces.map(piece => String(piece ?? '').trim()).filter(id => id && !/^\d+$/.test(id))

export function extractSubitems(reply: unknown): string[] {
  const details = readModDetails(reply) ?? {}
  const { metadata } = details
  const candidates = [
    ...NAMES.map(name => details[name]),
    typeof metadata === 'string' && metadata.trim().startsWith('[') ? metadata : undefined,
    asMembers(asMembers(reply)?.parameters)?.subitems,
    asMembers(reply)?.subitems,
  ]
  return candidates.map(parseSubitemList).find(found => found.length) ?? []
}

/** What is on for a server. All of it, as long as nobody has chosen. */
export function enabledSubitemsFromMetadata({ metadata }: ServerModEntry, available: readonly string[]) {
  const chosen = typeof metadata === 'string' ? parseJson(metadata) : metadata
  return Array.isArray(chosen)
    ? parseSubitemList(chosen).filter(id => available.includes(id))
    : [...available]
}
