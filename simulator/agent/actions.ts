import type { AgentActions } from '@/core/protocol/actions'
import type { SimulatedAgent } from './agent'
import { agentUpkeepActions } from './agentUpkeep'
import { applicationActions } from './applications'
import { backupActions } from './backups'
import { downloadActions } from './downloads'
import { fileActions } from './files'
import { firewallActions } from './firewall'
import { gameConfigActions } from './gameConfig'
import { hostActions } from './hostActions'
import { modActions } from './mods'
import { serverActions } from './servers'
import { serverConsoleActions } from './serverConsole'
import { serverFigureActions } from './serverFigures'
import { serverUpkeepActions } from './serverUpkeep'
import { steamActions } from './steam'
import { taskActions } from './tasks'
import { titleActions } from './titles'
import { userActions } from './userActions'
import { webhookActions } from './webhooks'
import type { Session } from './session'

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- what arrives is checked by nobody, as on a real agent
export type Parameters = Record<string, any>

/** Where a request came from. */
interface Call {
  agent: SimulatedAgent
  session: Session
}

/**
 * How an area teaches the agent its actions: a function for each one that the area's types in
 * `core/protocol` name. It changes the agent's state and returns the reply, or throws a `Refusal`.
 */
export type ActionsOf<Area> = {
  [Action in keyof Area]: Area[Action] extends { send: infer Send; reply: infer Reply }
    ? (parameters: NonNullable<Send>, call: Call) => Outcome<Reply> | Promise<Outcome<Reply>>
    : never
}

/** An action whose reply says nothing but "ok" may return nothing. */
type Outcome<Reply> = unknown extends Reply ? object | void : Reply

// Each action has parameters of its own; here they are all one.
type Act = (parameters: never, call: Call) => object | void | Promise<object | void>

/** Everything that the agent understands. */
export const actions: Record<string, Act | undefined> = {
  ...agentUpkeepActions,
  ...applicationActions,
  ...backupActions,
  ...downloadActions,
  ...fileActions,
  ...firewallActions,
  ...gameConfigActions,
  ...hostActions,
  ...modActions,
  ...serverActions,
  ...serverConsoleActions,
  ...serverFigureActions,
  ...serverUpkeepActions,
  ...steamActions,
  ...taskActions,
  ...titleActions,
  ...userActions,
  ...webhookActions,
} satisfies ActionsOf<AgentActions>
