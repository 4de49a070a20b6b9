import { shallowReactive } from 'vue'
import type { ServerId, ServerRecord } from '../protocol/servers'
import { parseExactJson, writeExactJson } from '../values/exactNumbers'

/** The order that the operator gave an agent's servers, in the page's storage. Sidebar and dashboard can share one. */
export const serverOrderKey = (agent: string, list: 'sidebar' | 'dashboard') => `agent-${agent}-${list}-order`

/** The ids of the servers, first one first; none when nothing is stored. Throws when the entry is damaged. */
export function readServerOrder(key: string): ServerId[] | undefined {
  const stored: unknown = parseExactJson(localStorage.getItem(key) ?? 'null')
  if (stored === null) return undefined
  if (!Array.isArray(stored)) throw new Error('The stored order is no list')
  return stored.flatMap((entry: ServerRecord | null) => entry?.id ?? [])
}

/** What was written since the start, here or by another manager, so that every list with that order hears of it. */
const written = shallowReactive(new Map<string, readonly ServerId[]>())

globalThis.addEventListener?.('storage', ({ key }: StorageEvent) => {
  if (!key || !/^agent-.*-(sidebar|dashboard)-order$/.test(key)) return
  written.delete(key)
  written.set(key, currentServerOrder(key))
})

/** The order as it is now, whichever list changes it; empty when none can be read. */
export function currentServerOrder(key: string): readonly ServerId[] {
  try {
    return written.get(key) ?? readServerOrder(key) ?? []
  } catch {
    return []
  }
}

/** Throws when the storage refuses. Records hold passwords, so only what names a server is stored. */
export function writeServerOrder(key: string, servers: readonly ServerRecord[]) {
  localStorage.setItem(key, writeExactJson(servers.map(({ id, title, name }) => ({ id, title, name }))))
  const order = servers.map(({ id }) => id!)
  if (written.get(key)?.join('\n') !== order.join('\n')) written.set(key, order)
}

/** The servers as the ids place them; those that the order doesn't know yet come last. */
export function putInOrder(servers: readonly ServerRecord[], order: readonly ServerId[]): ServerRecord[] {
  const places = new Map(order.map((id, place) => [String(id), place]))
  const placeOf = ({ id }: ServerRecord) => places.get(String(id)) ?? order.length
  return servers.toSorted((one, other) => placeOf(one) - placeOf(other))
}
