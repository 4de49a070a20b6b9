import { expect, it } from 'vitest'
import { powerButtons, type PowerState } from './powerButtons'

const idle: PowerState = {
  secondsLeft: null,
  isGoingDown: false,
  canCancel: false,
  isUpdateShutdown: false,
  isAwaitingRestart: false,
  isBeingRestored: false,
  isKilling: false,
  isCancelling: false,
  mayStart: true,
  mayStop: true,
}
const down = { state: 'server.running', isGoingDown: true, canCancel: true, secondsLeft: 42 } as const

/** What can be pressed; what is under way stands in brackets. */
const told = (power: Partial<PowerState>) =>
  powerButtons({ ...idle, ...power })
    .map(({ act, counter, isBusy, isDisabled }) => {
      const text = [act, counter].filter(Boolean).join(' ')
      return isDisabled ? `-${text}-` : isBusy ? `(${text})` : text
    })
    .join(', ')

it.each<[string, Partial<PowerState>, string]>([
  ['stopped', { state: 'server.stopped' }, 'start'],
  ['being restored', { state: 'server.stopped', isBeingRestored: true }, '-start-'],
  ['being started', { state: 'server.stopped', activity: 'start' }, '-start-'],
  [
    'down between the halves of a restart',
    { state: 'server.stopped', activity: 'restart', secondsLeft: 3 },
    '-restart 3-',
  ],
  ['running', { state: 'server.running' }, 'stop, restart'],
  ['stopped by this page', { ...down, activity: 'stop' }, 'kill, cancel, (stop 42), restart'],
  ['restarted by this page', { ...down, activity: 'restart' }, 'kill, cancel, stop, (restart 42)'],
  ['stopped by somebody else', { ...down, secondsLeft: null }, 'kill, cancel, (stop), restart'],
  ['taken down for an update', { ...down, isUpdateShutdown: true }, 'kill, cancel, -stop 42-, -restart-'],
  ['hanging in its stop', { state: 'server.stopping' }, 'kill'],
  ['running, for one who may only stop', { state: 'server.running', mayStart: false }, 'stop'],
  ['running, for one who may only start', { state: 'server.running', mayStop: false }, ''],
  ['crashed', { state: 'server.crashed' }, ''],
  ['being updated', { state: 'server.updating' }, ''],
])('a server that is %s', (_, power, buttons) => {
  expect(told(power)).toBe(buttons)
})
