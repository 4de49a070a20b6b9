import { parseJson } from '../values/parseJson'

/** How agents answer "mod": some as JSON text. */

type Members = Record<string, unknown>

export const asMembers = (value: unknown): Members | undefined => {
  const found = typeof value === 'string' ? parseJson(value) : value
  return typeof found === 'object' && found !== null ? (found as Members) : undefined
}

/** What an agent's answer to "mod" says of the item itself. */
export function readModDetails(reply: unknown): Members | undefined {
  const { parameters, details } = asMembers(reply) ?? {}
  return asMembers(asMembers(parameters)?.details) ?? asMembers(details)
}

export const isItemDownloaded = (reply: unknown) =>
  [true, 1, '1', 'true'].includes(readModDetails(reply)?.downloaded as never)

/** The agent doesn't know the item, or not for this game: right after its download that means "not yet". */
export function isUnregisteredModReply(reply: unknown): boolean {
  const { error, details } = asMembers(reply) ?? {}
  return (
    ['unknown-title', 'unknown-mod'].includes(String(error).toLowerCase()) ||
    /unknown mod title|absent from the database|mod is not installed/i.test(String(details))
  )
}
