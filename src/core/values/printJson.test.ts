/*
 * Compares printed JSON letter for letter, since comparing parsed values would hide a rewritten
 * number or a lost duplicate key.
 */
import { expect, it } from 'vitest'
import { compactJson, findJsonFault, indentJson, setJsonMember } from './printJson'

/**
 * Parsing and writing this anew would change it: 1.50 loses its zero, the second "2" replaces the
 * first, 9007199254740993 is rounded and the escape becomes a plain A.
 */
const exact =
  '{"b":1.50,"2":1e3,"a":9007199254740993,"2":[],"text":" {\\"a\\": [1,\\\\\\"2]} \\u0041 ","list":[1,{"x":{}}]}'

it('changes only the white space between tokens', () => {
  expect(indentJson(exact)).toBe(
    [
      '{',
      '  "b": 1.50,',
      '  "2": 1e3,',
      '  "a": 9007199254740993,',
      '  "2": [],',
      '  "text": " {\\"a\\": [1,\\\\\\"2]} \\u0041 ",',
      '  "list": [',
      '    1,',
      '    {',
      '      "x": {}',
      '    }',
      '  ]',
      '}',
    ].join('\n'),
  )
  expect(compactJson(indentJson(exact, 4))).toBe(exact)
})

it('indents like JSON.stringify', () => {
  // Empty brackets must stay together, and the comma inside 'a, b' must not break the line.
  const value = { one: [[], {}, [null, true], 'a, b'], two: { three: -1.5 }, four: '' }
  for (const text of [JSON.stringify(value), JSON.stringify(value, undefined, '\t')])
    expect(indentJson(text, 4)).toBe(JSON.stringify(value, undefined, 4))
  expect(indentJson(' 12 ')).toBe('12')
})

it('refuses what is not JSON and says why', () => {
  expect(() => indentJson('{"a":1,}')).toThrow(SyntaxError)
  expect(() => compactJson('')).toThrow(SyntaxError)
  // Counted from 0, the brace after the trailing comma is character 7.
  expect(findJsonFault('{"a":1,}')).toMatch(/position 7/)
  expect(findJsonFault('{"a":1}')).toBeUndefined()
})

// An "a" inside `b`, or as the value of `x`, is not the member meant. A replaced list goes with
// its closing bracket, and an empty object gets no comma before its first member.
it.each([
  ['{ "a": 1.0, "b": { "a": 2 }, "c": 1e3 }', '{"a":true,"b":{"a":2},"c":1e3}'],
  ['{ "a": [1, {}], "b": 1.0 }', '{"a":true,"b":1.0}'],
  ['{ "b": { "a": 2 }, "x": "a" }', '{"b":{"a":2},"x":"a","a":true}'],
  ['{}', '{"a":true}'],
])('sets a member of %s and nothing else', (text, changed) =>
  expect(setJsonMember(text, 'a', true)).toBe(changed),
)
