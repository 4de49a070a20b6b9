import { formatMoment } from '@/core/texts/dates'
import type { FileTreeNode } from './fileTree'

/** What is known about a server besides its files. */
export interface FileLabelFacts {
  isDayz: boolean
  /** By workshop id; missing until the catalogue is there. */
  workshop?: Record<string, Record<string, unknown> | undefined> | null
  /** The workshop ids of the server's mods. */
  mods: ReadonlySet<string>
  /** The folder of the mission that a DayZ server plays. */
  template?: unknown
}

export interface FileLabel {
  text: string
  /** The real name of a folder that is shown by its time. */
  digits?: string
  mod?: 'active' | 'inactive'
  isMission?: boolean
}

/** What a file or folder is called on screen. */
export function labelOf({ name, path, children }: FileTreeNode, facts: FileLabelFacts): FileLabel {
  if (children && /^\d{9,13}$/.test(name) && /^log_storage[\\/]\d+$/.test(path))
    return { text: formatMoment(Number(name) * (name.length > 10 ? 1 : 1000)), digits: name }
  if (!facts.isDayz) return { text: name }

  const id = name.startsWith('@') ? name.slice(1) : ''
  const title = id && Object.hasOwn(facts.workshop ?? {}, id) ? facts.workshop![id]?.title : undefined
  if (typeof title === 'string') return { text: title, mod: facts.mods.has(id) ? 'active' : 'inactive' }
  return { text: name, isMission: !!facts.template && name === facts.template }
}
