/*
 * Checks how flat names become nested parameters, which values are left out and which names are
 * refused.
 */
import { expect, it } from 'vitest'
import { actionParameters } from './actionParameters'

// A later name that needs a holder replaces a plain value, as with `a` and `a.b`. `toString` must
// not find the inherited function.
it.each([
  [{ 'a.b': 1, 'a.c': 2 }, { a: { b: 1, c: 2 } }],
  [{ 'servers[0].name': 'a', 'servers[1].name': 'b' }, { servers: [{ name: 'a' }, { name: 'b' }] }],
  [{ 'x[2]': 1 }, { x: [null, null, 1] }],
  [{ a: 'text', 'a.b': 1 }, { a: { b: 1 } }],
  [{ 'toString.a': 1 }, { toString: { a: 1 } }],
  [{ untouched: '' }, { untouched: '' }],
])('%o is sent as %o', (required, sent) => {
  // The trip through JSON turns the holes of `x[2]` into null.
  expect(JSON.parse(JSON.stringify(actionParameters({ required, optional: {} })))).toEqual(sent)
})

it('leaves out optional parameters that are not set, but not empty lists', () => {
  const optional = { text: '', flag: false, count: 0, none: null, list: [], on: true }
  expect(actionParameters({ required: {}, optional })).toEqual({ list: [], on: true })
})

it.each([
  '__proto__.isAdmin',
  'a.constructor.prototype.x',
  'a[__proto__].x',
  'x[4000000000]',
  'x.-1',
  'x.1e9',
])('refuses a parameter called %s', name => {
  expect(() => actionParameters({ required: { [name]: true }, optional: {} })).toThrow(name)
  // A write through `__proto__` would show up on every object.
  expect({}).not.toHaveProperty('isAdmin')
})
