import { isServerId } from '@/core/servers/serverNames'

type IdIssue = 'empty' | 'format' | 'unchanged' | 'taken'

/** What keeps a typed text from being the new id of a server. On Windows ids that differ only in case are one. */
export function serverIdIssue(
  typed: string,
  current: string,
  known: readonly string[],
  isWindows: boolean,
): IdIssue | undefined {
  const id = typed.trim()
  const plain = (text: string) => (isWindows ? text.toLowerCase() : text)
  if (!id) return 'empty'
  if (!isServerId(id)) return 'format'
  if (plain(id) === plain(current)) return 'unchanged'
  return known.some(other => plain(other) === plain(id)) ? 'taken' : undefined
}
