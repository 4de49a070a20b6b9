import type { InstallId } from '../protocol/titles'
import { translate } from '../texts/texts'
import { isPublicBranch, type SupportedTitle } from './branches'
import { mapTitleName } from './titles'

export const branchLabel = (branch?: string | null) =>
  isPublicBranch(branch) ? translate('TitleListItem.labels.publicBranch') : branch!

export const titleOfInstall = (installId: InstallId) => installId.split('|')[0]!

/** What an installed branch is called, such as "DayZ, PC (beta)". */
export function installName(installId: InstallId): string {
  const name = mapTitleName(titleOfInstall(installId))
  const branch = installId.split('|')[1]
  return branch ? `${name} (${branch})` : name
}

/** Whether a search text is in the title's id, its name, or the name of a branch. */
export function matchesTitle({ title, branches }: SupportedTitle, search: string): boolean {
  const sought = search.toLowerCase()
  return [title, mapTitleName(title), ...branches.map(({ name }) => name)].some(text =>
    text.toLowerCase().includes(sought),
  )
}
