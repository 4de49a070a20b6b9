import { pathIn, type Separator } from '@/core/servers/serverFiles'
import type { DroppedItem } from './droppedFiles'

interface PlannedUpload {
  /** On the agent's host, from the server's folder on. */
  path: string
  /** Missing for an empty folder. */
  file?: File
}

/** Where each dropped item goes. */
export const planUpload = (items: DroppedItem[], folder: string, separator: Separator): PlannedUpload[] =>
  items.map(({ path, file }) => ({ path: pathIn(folder, path.split('/').join(separator), separator), file }))

/** The folders that the uploads need below `folder`, each after the one that holds it. */
export function foldersFor(uploads: PlannedUpload[], folder: string, separator: Separator): string[] {
  const folders = new Set<string>()
  for (const { path, file } of uploads) {
    const names = path.slice(folder ? folder.length + 1 : 0).split(separator)
    if (file) names.pop()
    names.reduce((parent, name) => {
      const path = pathIn(parent, name, separator)
      folders.add(path)
      return path
    }, folder)
  }
  return [...folders]
}

interface UploadResult {
  files: number
  folders: number
  failed: number
  /** Of which nobody knows whether they arrived. */
  unsure: number
}

/** How an upload ended, in one line. Nothing if nobody knows that of any file. */
export function describeUpload({ files, folders, failed, unsure }: UploadResult, folder: string): string {
  const target = folder || 'root folder'
  if (failed) return `${failed} of ${files + folders + failed + unsure} uploads to ${target} failed`
  const parts = [files && `${files} files`, folders && `${folders} folders`].filter(Boolean)
  return parts.length ? `${parts.join(' and ')} uploaded successfully to ${target}` : ''
}
