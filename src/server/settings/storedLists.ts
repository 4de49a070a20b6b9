import type { TextKey } from '@/core/texts/keys'

/** How the form calls its lists, by their place in the settings. */
export const listLabels: Record<string, TextKey> = {
  'process.launch_params': 'ServerSettings.labels.launchParams',
  'process.backups.filelist': 'ServerSettings.labels.backupPaths',
  'process.backups.interval_backups_paths': 'ServerSettings.labels.scheduledBackupPaths',
  'environment.log_storage.patterns': 'ServerSettings.labels.logStoragePatterns',
}

// Older agents and managers have stored lists as text.

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** A text that is no JSON counts as the one path, unless it is the remains of a list. */
export function normalizeBackupPathList(stored: unknown): string[] {
  if (Array.isArray(stored)) return stored
  if (stored === undefined || stored === null || stored === '') return []
  const text = String(stored)
  const parsed = typeof stored === 'string' ? parse(text) : stored
  if (Array.isArray(parsed)) return parsed
  if (parsed !== undefined) return [typeof parsed === 'object' ? JSON.stringify(parsed) : String(parsed)]
  return text.length > 1 && !text.includes('","') ? [text] : []
}

export function readPatternList(stored: unknown): string[] {
  if (Array.isArray(stored)) return stored
  if (typeof stored !== 'string') return []
  const parsed = parse(stored)
  return parsed === undefined ? [stored] : Array.isArray(parsed) ? parsed : []
}
