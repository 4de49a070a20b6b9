import type { ServerState } from '../protocol/servers'
import type { TextKey } from '../texts/keys'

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
  /** A backup is being written into it, so it can't start yet. */
  isBeingRestored: boolean
  isKilling: boolean
  isCancelling: boolean
  mayStart: boolean
  mayStop: boolean
}

export interface PowerButton {
  act: 'start' | 'kill' | 'cancel' | 'stop' | 'restart'
  label: TextKey
  /** Seconds that stand in its label. */
  counter?: number
  isBusy?: boolean
  /** The work is under way; it can still be pressed. */
  isFaded?: boolean
  isDisabled?: boolean
}

/** The buttons of a server, in their order. A crashed, updating or removed one has none. */
export function powerButtons(power: PowerState): PowerButton[] {
  const { state, activity, mayStart, mayStop, isUpdateShutdown, isKilling, isCancelling } = power
  const secondsLeft = power.secondsLeft ?? undefined

  const start = { act: 'start', label: 'ServerViewBase.buttons.start' } as const
  const kill: PowerButton = {
    act: 'kill',
    label: 'ServerViewBase.buttons.kill',
    isBusy: isKilling,
    isFaded: isKilling,
  }
  const restart = (counter?: number): PowerButton => ({
    act: 'restart',
    counter,
    isBusy: activity === 'restart',
    label: counter ? 'ServerViewBase.buttons.restartWithCounter' : 'ServerViewBase.buttons.restart',
  })

  if (state === 'server.created' || state === 'server.stopped') {
    if (activity === 'restart' || power.isAwaitingRestart) {
      return [{ ...restart(secondsLeft), isBusy: true, isDisabled: true }]
    }
    if (!mayStart) return []
    if (power.isBeingRestored) {
      return [{ ...start, label: 'ServerViewBase.buttons.restoring', isBusy: true, isDisabled: true }]
    }
    return [{ ...start, isBusy: activity === 'start', isDisabled: activity !== undefined }]
  }
  if (state === 'server.start') return mayStart ? [{ ...start, isBusy: true, isDisabled: true }] : []
  if (state === 'server.stopping') return mayStop ? [kill] : []
  if (state !== 'server.running' || !mayStop) return []

  const gate = { isFaded: activity !== undefined || power.isGoingDown, isDisabled: isUpdateShutdown }
  const untilStop = activity === 'restart' ? undefined : secondsLeft
  const buttons: PowerButton[] = []
  if (power.isGoingDown) buttons.push(kill)
  if (power.canCancel) {
    const label = 'ServerViewBase.buttons.cancelShutdown'
    buttons.push({ act: 'cancel', label, isBusy: isCancelling, isFaded: isCancelling })
  }
  buttons.push({
    ...gate,
    act: 'stop',
    label: stopLabel(untilStop, isUpdateShutdown),
    counter: untilStop,
    isBusy: activity === 'stop' || (power.isGoingDown && activity !== 'restart'),
  })
  if (mayStart) buttons.push({ ...restart(activity === 'restart' ? secondsLeft : undefined), ...gate })
  return buttons
}

function stopLabel(counter: number | undefined, isForUpdate: boolean): TextKey {
  if (!counter) return 'ServerViewBase.buttons.stop'
  return `ServerViewBase.buttons.${isForUpdate ? 'updateStopWithCounter' : 'stopWithCounter'}`
}
