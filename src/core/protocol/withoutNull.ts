type AsItCame = true | { [member: string]: AsItCame }

const record = { process: true, environment: true, game: true, features: true } as const

/** Null is a value there: "no warning" in what goes back to the agent, a service that is down, a file in a listing. */
const asItCame: AsItCame = {
  universe_status: true,
  server: record,
  servers: record,
  parameters: {
    content: true,
    filetree: true,
    files: true,
    tree: true,
    parameters: true,
    task: { parameters: true },
    data: record,
  },
}

/** A message of an agent without the members that are null: agents write that for what they don't have. */
export const withoutNull = <Message extends object>(message: Message) => strip(message, asItCame) as Message

function strip(value: unknown, kept?: AsItCame): unknown {
  if (kept === true || typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(item => strip(item, kept))
  const members = value as Record<string, unknown>
  const found: Record<string, unknown> = {}
  // Large messages come often, and this is the quickest way through one.
  for (const name in members) {
    const member = strip(members[name], kept?.[name])
    if (member !== null && member !== undefined) found[name] = member
  }
  return found
}
