import type { InstallId, OfferedTitle, TitleStatus } from '../protocol/titles'

/** One branch of a title, which an agent installs apart from the others. */
export interface TitleBranch {
  name: string
  installId: InstallId
}

export type SupportedTitle = OfferedTitle & { title: string; branches: TitleBranch[] }

export const PUBLIC_BRANCH = 'public'

/** Titles whose only branch beside the public one is what the title itself installs. */
const ownBranches: Partial<Record<string, string>> = {
  rust_staging_pc: 'staging',
  squad_experimental: 'squad_experimental',
}

export const isPublicBranch = (branch?: string | null) => !branch || branch === PUBLIC_BRANCH

/** The id under which an agent installs and reports a branch of a title. */
export const titleInstallId = (title: string, branch?: string | null): InstallId =>
  !title || isPublicBranch(branch) || ownBranches[title] === branch ? title : `${title}|${branch}`

/** The branches of a title that the agent supports, the public one first; that one alone when none is listed. */
export function buildTitleBranches(
  offered: OfferedTitle | undefined,
  supported: readonly InstallId[],
): TitleBranch[] {
  const title = offered?.title
  if (!title) return []
  const source = offered[offered.type ?? ''] as { branches?: unknown } | undefined
  const listed = Array.isArray(source?.branches) ? (source.branches as unknown[]) : []
  const others = listed.filter((name): name is string => typeof name === 'string' && !isPublicBranch(name))

  const branches = new Map<InstallId, string>()
  for (const name of [PUBLIC_BRANCH, ...others]) {
    const installId = titleInstallId(title, name)
    if (supported.includes(installId) && !branches.has(installId)) branches.set(installId, name)
  }
  if (!branches.size) branches.set(title, PUBLIC_BRANCH)
  return [...branches].map(([installId, name]) => ({ name, installId }))
}

/** The titles whose public branch the agent supports, in the order of the catalogue. */
export function supportedTitlesWithBranches(
  catalogue: readonly (OfferedTitle | null)[] | undefined,
  supported: readonly InstallId[] | undefined = [],
): SupportedTitle[] {
  const isSupported = (offered: OfferedTitle | null) => !!offered?.title && supported.includes(offered.title)
  return (catalogue ?? [])
    .filter(isSupported)
    .map(offered => ({ ...offered, branches: buildTitleBranches(offered!, supported) }) as SupportedTitle)
}

/** What counts for a branch that the agent doesn't report. */
export const blankTitleStatus = (installId: InstallId): TitleStatus => ({
  title: installId,
  downloaded: false,
  downloading: false,
  locked: false,
})

/** Only of the public branch is it known which build is current. */
export function hasTitleUpdate(offered: OfferedTitle, branch: TitleBranch, status: TitleStatus): boolean {
  if (branch.name !== PUBLIC_BRANCH || !status.downloaded || status.downloading) return false
  const [current, installed] = [Number(offered.steam?.build_id), Number(status.version ?? 0)]
  return Boolean(current && installed) && current !== installed && isFinite(current) && isFinite(installed)
}
