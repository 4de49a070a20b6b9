import { notify } from '../notifications/notificationService'
import { notifyFailure } from '../notifications/notifyFailure'
import type { Failure } from '../protocol/envelope'
import type { ServerId } from '../protocol/servers'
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
