import { isRefused } from '../asking/isRefused'
import { reasonOf } from '../asking/reasonOf'
import { notify } from '../notifications/notificationService'
import { notifyFailure } from '../notifications/notifyFailure'
import type { Failure } from '../protocol/envelope'
import type { ServerId, ServerState } from '../protocol/servers'
import { aboutServer } from '../servers/about'
import { translate } from '../texts/texts'

export type PowerStep = 'start' | 'stop' | 'restart'

interface Told {
  agent: string
  serverId: ServerId
  /** The caller tells the operator how it ended. */
  isQuiet?: boolean
}

/** How long bad news stands that can come minutes after the press: perhaps nobody is there to see it. */
export const UNTIL_CLOSED = 0

const failures = { start: 'failedToStart', stop: 'failedToStop', restart: 'failedToRestart' } as const

export function tellOutcome(
  outcome: 'serverStartProgressing' | 'serverStopped' | 'serverKilled' | 'shutdownCancelled',
  { agent, serverId, isQuiet }: Told,
) {
  const text = translate(`ServerViewBase.notifications.${outcome}`)
  if (!isQuiet) notify({ type: 'info', about: aboutServer(agent, serverId), text })
}

/**
 * A server runs on that was to go down. A colleague may have called that off, or the agent has failed or forgotten it: its
 * `refusal` may say. Answers the outcome.
 */
export function tellCalledOff({ agent, serverId, isQuiet }: Told, refusal?: Failure) {
  const hasReason = refusal && isRefused(refusal) && (refusal.error || refusal.details)
  const reason = hasReason ? reasonOf(refusal) : undefined
  const title = translate('ServerViewBase.notifications.shutdownCancelled')
  const about = aboutServer(agent, serverId)
  if (!isQuiet) notify({ type: 'info', about, title, text: reason, duration: UNTIL_CLOSED })
  return { status: 'called off', reason } as const
}

/** What became of a server that doesn't come back. */
export function whyDown(state?: ServerState) {
  if (state === 'server.crashed') return translate('ServerViewBase.crashed.autoRestart')
  if (state === 'server.exited') return translate('ServerViewBase.exited.autoRestart')
  if (state === 'server.removed') return translate('ServerDeploy.run.removed')
  return translate('ServerViewBase.notifications.serverStopped')
}

/** Answers the failure with its step. */
export function tellStepFailure(
  step: PowerStep,
  failure: Failure,
  { agent, serverId, isQuiet }: Told,
  duration?: number,
) {
  const act = `ServerViewBase.buttons.${step}` as const
  const options = { about: aboutServer(agent, serverId), duration, act }
  if (!isQuiet) notifyFailure(`ServerViewBase.notifications.${failures[step]}`, failure, options)
  return { ...failure, step }
}
