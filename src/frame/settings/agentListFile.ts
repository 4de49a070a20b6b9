import type { SavedConnection, StoredConnection } from '@/bridge/channels'
import { fromBase64, toBase64 } from '@/core/values/base64'
import { parseAgentUrl } from '@/core/connections/addresses'
import { translate } from '@/core/texts/texts'

/**
 * The file that carries saved agents to another installation: comment lines, then one line of Base64 with a JSON
 * document in UTF-8. Managers of every version read it, and it must let the agents connect there at once, so it holds
 * their passwords for anyone to read.
 */
export function writeAgentList(agents: readonly SavedConnection[], now: Date): string {
  const list = { version: '1.0', timestamp: now.toISOString(), agents, count: agents.length }
  return [
    '# Manager Agent List Export',
    `# Generated: ${now.toLocaleString()}`,
    `# Agents: ${agents.length}`,
    '',
    toBase64(new TextEncoder().encode(JSON.stringify(list))),
  ].join('\n')
}

export const agentListFileName = (now: Date) => `manager-agents-${now.toISOString().slice(0, 10)}.txt`

/** The entries of such a file, as they are. Throws when it holds none. */
export function readAgentList(text: string): unknown[] {
  const data = text.split('\n').find(line => !line.startsWith('#') && line.trim())
  if (data === undefined)
    throw new Error(translate('settings.import_export.notifications.invalid_file_format'))
  const agents = decode(data.trim())?.agents
  if (!Array.isArray(agents))
    throw new Error(translate('settings.import_export.notifications.missing_agents_data'))
  return agents
}

/** Nothing if the line is anything else. */
function decode(line: string): { agents?: unknown } | null {
  try {
    return JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(fromBase64(line)))
  } catch {
    return null
  }
}

export interface ImportResult {
  /** The name in the file; empty when the entry has none. */
  original: string
  /** The name under which the agent was saved. */
  imported: string | null
  status: 'success' | 'failed'
  error?: string
}

/** Makes saved agents of the entries. One whose name is taken already gets a suffix. */
export function adoptAgents(
  entries: readonly unknown[],
  takenNames: Iterable<string>,
  newSuffix: () => string,
) {
  const taken = new Set(takenNames)
  const agents: StoredConnection[] = []
  const results = entries.map((entry): ImportResult => {
    const { name, url, username, password } = (entry ?? {}) as Record<string, unknown>
    const original = textOf(name)
    const fault = faultOf(original, textOf(url))
    if (fault) return { original, imported: null, status: 'failed', error: fault }

    let imported = original
    while (taken.has(imported)) imported = `${original}_${newSuffix()}`
    taken.add(imported)
    agents.push({
      name: imported,
      url: textOf(url),
      username: textOf(username),
      password: textOf(password),
    })
    return { original, imported, status: 'success' }
  })
  return { agents, results }
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** An agent without a name or a valid address would be saved but shown nowhere. */
function faultOf(name: string, url: string) {
  if (!name.trim()) return translate('settings.import_export.notifications.nameless_entry')
  return parseAgentUrl(url).valid
    ? undefined
    : translate('settings.import_export.notifications.invalid_address')
}
