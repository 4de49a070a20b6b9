/*
 * Gives each kind of application an icon and a label, with a fallback for kinds not listed here.
 */
import { Box, Database, FolderTree } from '@lucide/vue'
import { translate } from '@/core/texts/texts'

/**
 * A missing kind finds nothing in the map either and gets the box.
 */
export const kindIcon = (kind?: string) => ({ database: Database, ftp: FolderTree })[kind!] ?? Box

/** The name of a group of applications. */
export function kindLabel(kind: string): string {
  if (kind === 'database') return translate('Applications.database.databases')
  if (kind === 'ftp') return translate('Applications.installWizard.categoryLabels.ftp')
  return kind === 'app' ? translate('Applications.apps') : capitalized(kind)
}

/**
 * Empty text stays empty.
 */
export const capitalized = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)
