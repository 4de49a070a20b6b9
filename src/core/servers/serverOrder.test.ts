/*
 * Runs the stored order of servers against a `localStorage` made from a map, so that a test can
 * plant an entry as raw text and look at what was written.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { putInOrder, readServerOrder, serverOrderKey, writeServerOrder } from './serverOrder'

/**
 * Gives "agent-frankfurt-sidebar-order".
 */
const key = serverOrderKey('frankfurt', 'sidebar')
const entries = new Map<string, string>()

beforeEach(() => {
  entries.clear()
  vi.stubGlobal('localStorage', {
    getItem: (name: string) => entries.get(name) ?? null,
    setItem: (name: string, value: string) => entries.set(name, value),
  })
})

it('keeps the stored order, drops servers that are gone and appends new ones', () => {
  entries.set(key, JSON.stringify([{ id: 'c' }, { id: 'a' }, { id: 'x' }]))
  const servers = [{ id: 'a' }, { id: 'b' }, { id: 'c' }]

  // The order gives "c" place 0 and "a" place 1; "b" is unknown to it and gets 3, the length of
  // the order, so it comes last.
  expect(putInOrder(servers, readServerOrder(key)!)).toEqual([{ id: 'c' }, { id: 'a' }, { id: 'b' }])
})

it('stores nothing of a server but its names', () => {
  writeServerOrder(key, [{ id: 'a', title: 'dayz_pc', name: 'A', process: { rcon_password: 'geheim' } }])

  expect(JSON.parse(entries.get(key)!)).toEqual([{ id: 'a', title: 'dayz_pc', name: 'A' }])
})

it('reports a damaged entry', () => {
  entries.set(key, '{"id":')
  // The text breaks off after the colon, and the reader passes the parser's error on instead of
  // returning an empty order.
  expect(() => readServerOrder(key)).toThrow()
})
