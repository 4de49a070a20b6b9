import type { AgentActions } from './actions'

/** One question to an agent, sent as one JSON text. */
export interface AgentRequest {
  action: string
  parameters?: unknown
  /** Names the request; the agent repeats it in its answer. `sendRequest` sets it. */
  idempotence?: string
}

/** Whatever an agent sends: an answer, or a message of its own accord, which no request waits for. */
export interface AgentReply {
  idempotence?: string
  status?: 'ok' | 'error'
  error?: string
  details?: string
  action?: string
  parameters?: unknown
  /** Some actions carry their result beside `parameters`, such as `server` and `servers`. */
  [member: string]: unknown
}

export type AgentAction = keyof AgentActions

/** What the caller of an action says. */
export type Sent<Action extends AgentAction> = AgentActions[Action]['send']

/** What an agent answers when all went well. */
export type Success<Action extends AgentAction> = {
  status: 'ok'
  idempotence?: string
  action?: string
} & AgentActions[Action]['reply']

/**
 * Why there is no result: the agent's own code, "expired" when it didn't answer in time, "unsent" when it is away,
 * "lost" when the connection broke before it did anything, "unreadable" when its answer lacks what was asked for.
 * `reasonOf` makes a sentence of it.
 */
export interface Failure {
  status: 'error'
  error: string
  /** Empty when the agent gives none. */
  details: string
  /** It was to change something, and the answer never came: the agent may have done it all the same. */
  mayBeDone?: boolean
  /** Some refusals carry a result too. */
  parameters?: unknown
}

export type Answer<Action extends AgentAction> = Success<Action> | Failure

/** For actions that take no parameters. */
export type NoParameters = Record<string, never> | undefined

/** A whole number of up to 64 bits. Beyond 2^53 it arrives as a bigint, so that no digit is lost. */
export type WholeNumber = number | bigint
