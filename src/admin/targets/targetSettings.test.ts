import { expect, it } from 'vitest'
import type { BackupTarget } from '@/core/protocol/backups'
import { endpointHostLabel, healthOf, targetChanges, targetForm, targetSettings } from './targetSettings'

const target: BackupTarget = {
  id: 's3-1',
  mode: 'path',
  endpoint: 'https://s3.example',
  bucket: 'game',
  location: 'eu ', // stored like this
  access_key: 'A',
  secret_key: 'S',
}

it.each([
  [{}, {}],
  [{ location: '' }, { location: '' }],
  [
    { secret_key: 'new\t', bucket: ' games', endpoint: 'https://s3.example ' },
    { secret_key: 'new', bucket: 'games' },
  ],
])('an edit of %j sends %j', (edits, changes) => {
  expect(targetChanges({ ...targetForm(target), ...edits }, target)).toEqual(changes)
})

it('gives a target without a mode the usual one, and checks with the stored keys', () => {
  const { mode: _, ...old } = target
  expect(targetChanges(targetForm(old), old)).toEqual({ mode: 'hostname' })
  expect(targetSettings({ ...targetForm(target), secret_key: 'new' }, target)).toMatchObject({
    access_key: 'A',
    secret_key: 'new',
  })
})

it.each<[BackupTarget['status'], object]>([
  [undefined, { state: 'unknown' }],
  ['ok', { state: 'ok' }],
  ['denied', { state: 'error' }],
  [
    { ok: false, error: 'No such bucket' },
    { state: 'error', error: 'No such bucket' },
  ],
  [{ status: 'ok' }, { state: 'ok' }],
])('a status of %j reads %j', (status, health) => {
  expect(healthOf(status)).toMatchObject(health)
})

it('names a host without scheme and slashes', () => {
  expect(endpointHostLabel('HTTPS://s3.example//')).toBe('s3.example')
})
