/*
 * Checks that editing the add-on's file touches just the chosen settings, that anything but a JSON
 * object is refused, and how its access data compares with the server's settings.
 */
import { expect, it } from 'vitest'
import { compareAccess, flagLike, readAddonConfig, writeAddonConfig } from './addonConfig'

it('changes one setting and keeps the others to the letter', () => {
  // Parsing and printing anew would turn this id into 9007199254740992 and 1.50 into 1.5.
  const text = '\uFEFF{"debugEnabled":1,"id":9007199254740993,"rate":1.50}'
  const { debugEnabled } = readAddonConfig(text)
  expect(
    writeAddonConfig(text, { debugEnabled: flagLike(debugEnabled, false), lockServerOnStart: true }),
  ).toBe(
    '\uFEFF{\n\t"debugEnabled": 0,\n\t"id": 9007199254740993,\n\t"rate": 1.50,\n\t"lockServerOnStart": true\n}',
  )
})

it.each(['[]', '1', '{"a":1,}', ''])('refuses %j', text => expect(() => readAddonConfig(text)).toThrow())

const fresh = { serverId: 'Server-Id', apiKey: 'API-Key' }
// With only a key in the environment, the file's missing key is no mismatch, yet it can be copied.
it.each([
  ['other values', fresh, { priorityServer: 's', priorityApiKey: 'k' }, [true, true, true]],
  ['none to compare with', fresh, {}, [false, false, false]],
  ['only a key', { serverId: 'Server-Id' }, { priorityApiKey: 'k' }, [false, true, true]],
  [
    'the same',
    { serverId: 's', apiKey: 'k' },
    { priorityServer: 's', priorityApiKey: 'k' },
    [false, false, false],
  ],
])('finds %s in the settings of the server', (_, config, environment, expected) => {
  const { hasMismatch, canCopy, isMissing } = compareAccess(config, environment)
  expect([hasMismatch, canCopy, isMissing]).toEqual(expected)
})
