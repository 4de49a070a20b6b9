import { isPlainObject } from '@/core/values/isPlainObject'
import { parseExactJson } from '@/core/values/exactNumbers'

/** What an update does to the files of a server. */
export const CATEGORIES = ['modified', 'added', 'removed', 'unchanged'] as const
export type Category = (typeof CATEGORIES)[number]
type Changelog = Record<Category, string[]>

type FileMap = Record<string, unknown>

/** None for a text that is no manifest. */
export function readChangelog(text: string): Changelog | undefined {
  let manifest: unknown
  try {
    manifest = parseExactJson(text)
  } catch {
    return undefined
  }
  if (!isPlainObject(manifest)) return undefined
  const current = manifest.current_snapshot as { files?: FileMap } | undefined
  const next = (manifest.new_snapshot || manifest.new_shapshot) as { files?: FileMap } | undefined
  if (!current || !next || ![current, next].some(({ files }) => files && typeof files === 'object'))
    return undefined

  const [before, after] = [current, next].map(snapshot => snapshot.files || (snapshot as FileMap)) as [
    FileMap,
    FileMap,
  ]
  const ignored = new Set(pathsIn(manifest.ignore_list))
  const deleted = pathsIn(manifest.delete_list)
  const isDeleted = new Set(deleted)

  const changelog: Changelog = { modified: [], added: [], removed: [], unchanged: [] }
  for (const path of Object.keys(after)) {
    if (ignored.has(path)) continue
    if (!Object.hasOwn(before, path)) changelog.added.push(path)
    else if (!isSame(before[path], after[path])) changelog.modified.push(path)
    else if (!isDeleted.has(path)) changelog.unchanged.push(path)
  }
  changelog.removed = [...isDeleted].filter(path => !ignored.has(path))
  for (const category of CATEGORIES) changelog[category].sort()
  return changelog
}

const pathsIn = (list: unknown): string[] =>
  Array.isArray(list)
    ? list.flatMap(entry => (typeof entry === 'string' ? entry : ((entry?.path as string) ?? [])))
    : []

/** Fingerprints are only compared; a record is none, so two of them never count as the same. */
const isSame = (one: unknown, other: unknown) => one === other && (typeof one !== 'object' || one === null)
