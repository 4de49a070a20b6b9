import type { ViewedFile } from './viewerContract'

/** What an agent writes down about an update of a game: the files before and after it. */
export function isUpdateManifest({ path, name, contents }: Pick<ViewedFile, 'path' | 'name' | 'contents'>) {
  if (!/^(update_snapshot-)?\d+\.json$/.test(name)) return false
  if (!path.includes('/')) return true
  try {
    const { current_snapshot, new_snapshot, new_shapshot } = JSON.parse(contents) ?? {}
    return !!current_snapshot && !!(new_snapshot || new_shapshot) // some agents misspell it
  } catch {
    return false
  }
}
