/** A power plan of a Windows host. */
export interface PowerScheme {
  name: string
  /** In lower case. */
  guid: string
  active: boolean
}

/** Balanced and Power saver: they slow the processor down while a game server seems idle. */
const INEFFICIENT = ['381b4222-f694-41f0-9685-ff5bb260df2e', 'a1841308-3541-4fab-bc81-f71556f20b4a']

/** A line such as "Power Scheme GUID: 381b…  (Balanced) *". Its words depend on the language of Windows. */
const PLAN = /([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}).*\(([^()]*)\)(.*)/i

/** Reads what `powercfg /L` prints. */
export function parsePowerSchemes(listing: string): PowerScheme[] {
  return listing.split('\n').flatMap(line => {
    const [, guid, name, rest] = PLAN.exec(line) ?? []
    return guid ? { guid: guid.toLowerCase(), name: name!.trim(), active: rest!.includes('*') } : []
  })
}

/** The active plan if it is a bad one for game servers. */
export function inefficientScheme(schemes: readonly PowerScheme[]): PowerScheme | undefined {
  const active = schemes.findLast(scheme => scheme.active)
  return active && INEFFICIENT.includes(active.guid) ? active : undefined
}
