/**
 * The renewed keys of agents that the operator has accepted in browser mode. They lie beside the saved agents, and each
 * question to the gateway names the one that it concerns: a key that the gateway kept, others could exchange.
 */
const ACCEPTED_KEYS = 'agentKeys'

/** An agent's socket and its HTTP side show the same key. */
const originOf = (agentUrl: string) => new URL(agentUrl.replace(/^ws/, 'http')).origin

/** By origin. */
function readKeys(): Record<string, string> {
  try {
    return { ...JSON.parse(localStorage.getItem(ACCEPTED_KEYS) ?? '{}') }
  } catch {
    return {} // the operator is asked to compare them once more
  }
}

const writeKeys = (keys: Record<string, string>) => localStorage.setItem(ACCEPTED_KEYS, JSON.stringify(keys))

export const findAcceptedKey = (agentUrl: string): string | undefined => readKeys()[originOf(agentUrl)]

export const acceptKey = (agentUrl: string, key: string) =>
  writeKeys({ ...readKeys(), [originOf(agentUrl)]: key })

/** Forgets the keys of addresses that no saved agent uses any more. */
export function keepKeysOf(agentUrls: string[]) {
  const used = new Set(agentUrls.filter(url => URL.canParse(url)).map(originOf))
  const keys = Object.entries(readKeys())
  const kept = keys.filter(([origin]) => used.has(origin))
  if (kept.length < keys.length) writeKeys(Object.fromEntries(kept))
}
