import type { ServerRecord } from '../protocol/servers'

/** The name that the operator gave the server, else its id. */
export function getServerDisplayName(record?: ServerRecord | null): string {
  if (!record?.id) return ''
  return (
    givenName(record, cause => console.warn('Failed to parse server metadata JSON:', cause)) ||
    String(record.id)
  )
}

export const hasServerNameOverride = (record?: ServerRecord | null): boolean => givenName(record) !== ''

/** Shown beside a name that stands in the id's place. */
export const getOriginalServerId = (record?: ServerRecord | null): string => String(record?.id ?? '')

function givenName(record?: ServerRecord | null, onDamage?: (cause: unknown) => void): string {
  let metadata = record?.environment?.metadata
  if (typeof metadata === 'string') {
    if (!metadata.trim()) return ''
    try {
      metadata = JSON.parse(metadata) as Exclude<typeof metadata, string>
    } catch (cause) {
      onDamage?.(cause)
      return ''
    }
  }
  const name = metadata?.human_readable
  return typeof name === 'string' ? name.trim() : ''
}

/** Whether agents take the text as the id of a server. */
export const isServerId = (text: string) => /^[A-Za-z0-9_-]{4,24}$/.test(text)
