/**
 * Agents block an address for a while after refused sign-ins. So that the manager itself doesn't keep such a block
 * alive, it waits longer after each refusal in a row.
 */
const FIRST_WAIT_MS = 5_000
const LONGEST_WAIT_MS = 60_000

const refusals = new Map<string, { waitMs: number; until: number }>()

export function noteRefusedSignIn(agentLabel: string, closedAt: number) {
  const before = refusals.get(agentLabel)
  const waitMs = before ? Math.min(before.waitMs * 2, LONGEST_WAIT_MS) : FIRST_WAIT_MS
  refusals.set(agentLabel, { waitMs, until: closedAt + waitMs })
}

export const forgetRefusedSignIns = (agentLabel: string) => refusals.delete(agentLabel)

/** How long the next attempt that nobody asked for has to wait. */
export const signInDelayMs = (agentLabel: string) =>
  Math.max(0, (refusals.get(agentLabel)?.until ?? 0) - Date.now())
