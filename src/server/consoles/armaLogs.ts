import { namesOf, type ListedEntry, type Separator } from '@/core/servers/serverFiles'

/**
 * The folder of a server's profile, from the server's own folder on; undefined when the launch parameters name none,
 * or one that belongs to another server.
 */
export function findProfileFolder(launchParameters: string[], server: string): string[] | undefined {
  const profile = profileParameter(launchParameters.map(parameter => parameter.trim()))
  if (profile === undefined) return undefined

  const names = namesOf(withoutQuotes(profile), '\\') // games accept both separators everywhere
  const isServer = (name: string | undefined) => name?.toLowerCase() === server.toLowerCase()
  const deployed = names.findIndex(
    (name, place) => name.toLowerCase() === 'deployments' && isServer(names[place + 1]),
  )
  const own = deployed >= 0 ? deployed + 1 : names.findLastIndex(isServer)
  return own >= 0 ? names.slice(own + 1) : undefined
}

/** Either one parameter, "-profile=C:\…", or two. */
function profileParameter(parameters: string[]): string | undefined {
  for (const [place, parameter] of parameters.entries()) {
    if (parameter === '-profile' && place + 1 < parameters.length) return parameters[place + 1]
    if (/^-profile[= ]/.test(parameter)) return parameter.slice('-profile='.length)
  }
  return undefined
}

// Without the look back, the search would begin anew at each of many blanks.
const withoutQuotes = (path: string) => path.trim().replace(/^["'\s]+|(?<!["'\s])["'\s]+$/g, '')

/** Each start of the game makes a folder, such as "logs_2024-05-02_08-00-00"; some write beside these folders. */
export function newestArmaLog(entries: ListedEntry[], separator: Separator): string | undefined {
  const runs: ListedEntry[] = []
  let loose: string | undefined

  function walk(entry: ListedEntry) {
    if (entry.isFolder && entry.name.startsWith('logs_')) runs.push(entry)
    else if (entry.isFolder) entry.entries.forEach(walk)
    else if (entry.name.toLowerCase() === 'console.log') loose ??= entry.path
  }
  entries.forEach(walk)

  const newest = runs.sort((one, other) => (one.name < other.name ? -1 : 1)).at(-1)
  return newest ? `${newest.path}${separator}console.log` : loose
}
