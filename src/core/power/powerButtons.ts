import type { ServerState } from '../protocol/servers'

/** What decides which power buttons a server has. */
export interface PowerState {
  state?: ServerState
  /** What this page is doing with the server. */
  activity?: 'start' | 'stop' | 'restart'
  /** Seconds until the server goes down, or is started again. */
  secondsLeft: number | null
  /** It is being taken down, by whomever. */
  isGoingDown: boolean
  canCancel: boolean
  /** Its agent takes it down for an update, which nothing here may disturb. */
  isUpdateShutdown: boolean
  /** It is down and will be started again without a press. */
  isAwaitingRestart: boolean
  isKilling: boolean
  isCancelling: boolean
  mayStart: boolean
  mayStop: boolean
}

export interface PowerButton {
  act: 'start' | 'kill' | 'cancel' | 'stop' | 'restart'
  /** Seconds that stand in its text. */
  counter?: number | null
  isBusy?: boolean
  /** The work is under way; it can still be pressed. */
  isFaded?: boolean
  isDisabled?: boolean
}

/** The buttons of a server, in their order. A crashed, updating or removed one has none. */
export function powerButtons(power: PowerState): PowerButton[] {
  const { state, activity, secondsLeft, mayStart, mayStop, isUpdateShutdown, isKilling } = power
  const kill: PowerButton = { act: 'kill', isBusy: isKilling, isFaded: isKilling }

  if (state === 'server.created' || state === 'server.stopped') {
    if (activity === 'restart' || power.isAwaitingRestart) {
      return [{ act: 'restart', counter: secondsLeft, isBusy: true, isDisabled: true }]
    }
    return mayStart
      ? [{ act: 'start', isBusy: activity === 'start', isDisabled: activity !== undefined }]
      : []
  }
  if (state === 'server.start') return mayStart ? [{ act: 'start', isBusy: true, isDisabled: true }] : []
  if (state === 'server.stopping') return mayStop ? [kill] : []
  if (state !== 'server.running' || !mayStop) return []

  const isFaded = activity !== undefined || power.isGoingDown
  const buttons: PowerButton[] = []
  if (power.isGoingDown) buttons.push(kill)
  if (power.canCancel)
    buttons.push({ act: 'cancel', isBusy: power.isCancelling, isFaded: power.isCancelling })
  buttons.push({
    act: 'stop',
    counter: activity === 'restart' ? null : secondsLeft,
    isBusy: activity === 'stop' || (power.isGoingDown && activity !== 'restart'),
    isFaded,
    isDisabled: isUpdateShutdown,
  })
  if (mayStart) {
    buttons.push({
      act: 'restart',
      counter: activity === 'restart' ? secondsLeft : null,
      isBusy: activity === 'restart',
      isFaded,
      isDisabled: isUpdateShutdown,
    })
  }
  return buttons
}
