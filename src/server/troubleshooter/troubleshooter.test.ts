/*
 * Checks the troubleshooter's pure helpers on small inputs: pairing RCON log entries with the test
 * commands, counting the lines of a command list, and telling public from private addresses.
 */
import { expect, it } from 'vitest'
import { isReachableFromOutside } from './outsideAddress'
import { countLines, findRconAnswers } from './rconAnswers'

const sent = (payload: string) => ({ direction: 'in', payload })
const came = (payload: string) => ({ direction: 'out', payload })

// In the second case "players" directly follows "version" and takes its turn, so "3 players" is
// credited to neither. In the last, "hi" is ignored because "commands" already has its answer.
it.each([
  [
    'each answer after its command',
    [sent('version'), came('1.2'), sent('commands'), came('a\nb\n')],
    ['1.2', 'a\nb\n'],
  ],
  ['a command that got none', [sent('version'), sent('players'), came('3 players')], []],
  [
    'only what followed the newest "version"',
    [sent('version'), came('1.1'), sent('commands'), came('a'), sent('version'), came('1.2')],
    ['1.2'],
  ],
  ['chat between the commands', [came('hello'), sent('commands'), came('a'), came('hi')], ['a']],
])('reads %s', (_, log, answers) => {
  expect(findRconAnswers(log).map(({ answer }) => answer)).toEqual(answers)
})

it('counts the commands of a list', () => {
  expect(countLines('#kick\n#ban\n#shutdown\n')).toBe(3)
})

it.each([
  ['203.0.113.7', true],
  ['172.15.0.1', true],
  ['172.16.0.1', false],
  ['192.168.1.4', false],
  ['127.0.0.1', false],
  ['0.0.0.0', false],
  ['fe80::1', false],
  ['2001:db8::1', true],
  [undefined, false],
])('%s can be reached from outside: %s', (address, isReachable) => {
  expect(isReachableFromOutside(address)).toBe(isReachable)
})
