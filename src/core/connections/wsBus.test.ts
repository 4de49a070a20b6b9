/*
 * Pins the delivery rules of `EventBus`: named handlers run before wildcard ones, one that throws
 * doesn't stop the rest, and a function registered twice is called twice.
 */
import { expect, it, vi } from 'vitest'
import { EventBus } from './wsBus'

it('calls every handler in order, whatever one of them does', () => {
  const error = vi.spyOn(console, 'error').mockReturnValue()
  const bus = new EventBus()
  const calls: unknown[] = []
  const twice = (label: string) => void calls.push(label)
  bus.on('*', (event, payload) => void calls.push([event, payload]))
  bus.on('connected', () => {
    throw new Error('broken')
  })
  bus.on('connected', twice)
  bus.on('connected', twice)
  bus.emit('connected', 'Alpha')
  expect(calls).toEqual(['Alpha', 'Alpha', ['connected', 'Alpha']])
  expect(error).toHaveBeenCalledWith('[wsBus] Handler error for "connected":', expect.any(Error))

  // Takes away one of the two registrations, so Beta arrives once by name and once through the
  // wildcard.
  bus.off('connected', twice)
  bus.emit('connected', 'Beta')
  bus.off('connected')
  bus.off('*')
  bus.emit('connected', 'Gamma')
  expect(calls.slice(3)).toEqual(['Beta', ['connected', 'Beta']])
})
