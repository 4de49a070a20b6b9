import { expect, it } from 'vitest'
import { readChangelog } from './changelog'

const nothing = { modified: [], added: [], removed: [], unchanged: [] }

it.each([
  [
    'each file once',
    `{ "current_snapshot": { "files": { "a": 9007199254740993, "b": 1, "c": 1, "d": 1, "gone": 1 } },
       "new_shapshot": { "files": { "a": 9007199254740992, "b": 1, "c": 1, "new": 1, "d": 2 } },
       "delete_list": [{ "path": "c" }, "d", "secret"], "ignore_list": ["secret"] }`,
    { modified: ['a', 'd'], added: ['new'], removed: ['c', 'd'], unchanged: ['b'] },
  ],
  [
    'a snapshot that is the map itself',
    '{ "current_snapshot": { "a": 1 }, "new_snapshot": { "files": {} } }',
    nothing,
  ],
  ['no manifest without files', '{ "current_snapshot": { "a": 1 }, "new_snapshot": {} }', undefined],
  ['no manifest without a new snapshot', '{ "current_snapshot": { "files": {} } }', undefined],
  ['no manifest in broken text', '{', undefined],
])('finds %s', (_, text, changelog) => expect(readChangelog(text)).toEqual(changelog))
