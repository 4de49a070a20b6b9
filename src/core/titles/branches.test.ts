/*
 * Checks how install ids are put together, which branches and titles are offered for the ids an
 * agent supports, and when an installed build counts as outdated. The cases are plain objects from
 * `offer`, so no agent or catalogue is needed.
 */
import { expect, it } from 'vitest'
import { buildTitleBranches, hasTitleUpdate, supportedTitlesWithBranches, titleInstallId } from './branches'

/**
 * `type` names the member that holds the branches, so the two must agree. Build 42 is the current
 * one in the update cases below.
 */
const offer = (title: string, branches?: unknown) => ({
  title,
  type: 'steam',
  steam: { branches: branches as string[], build_id: '42' },
})

it.each([
  ['rust_pc', 'public', 'rust_pc'],
  ['rust_pc', '', 'rust_pc'],
  ['rust_pc', 'aux01', 'rust_pc|aux01'],
  ['rust_staging_pc', 'staging', 'rust_staging_pc'],
  ['squad_experimental', 'squad_experimental', 'squad_experimental'],
  ['squad', 'squad_experimental', 'squad|squad_experimental'],
])('%s with the branch "%s" is installed as %s', (title, branch, installId) => {
  expect(titleInstallId(title, branch)).toBe(installId)
})

// Columns: the case, the branches listed by the catalogue, the ids the agent supports, and the
// names expected in order.
it.each([
  ['public leads', ['beta', 'public'], ['dayz_pc|beta', 'dayz_pc'], ['public', 'beta']],
  ['only what is supported', ['public', 'beta'], ['dayz_pc'], ['public']],
  ['each once', ['beta', 'beta', ''], ['dayz_pc', 'dayz_pc|beta'], ['public', 'beta']],
  ['another branch alone', ['public', 'beta'], ['dayz_pc|beta'], ['beta']],
  ['public when nothing is supported', ['beta'], [], ['public']],
  ['branches that are no list', 'beta', ['dayz_pc'], ['public']],
])('branches: %s', (_, listed, supported, names) => {
  expect(buildTitleBranches(offer('dayz_pc', listed), supported).map(({ name }) => name)).toEqual(names)
})

it('a branch that stands for the title itself is no branch of its own', () => {
  const staging = offer('rust_staging_pc', ['public', 'staging'])
  expect(buildTitleBranches(staging, ['rust_staging_pc'])).toEqual([
    { name: 'public', installId: 'rust_staging_pc' },
  ])
})

it('offers only titles whose public branch is supported', () => {
  // Covers a gap in the catalogue and a title of which only the beta is supported; both drop out,
  // and the catalogue's order wins over the agent's.
  const catalogue = [offer('rust_pc'), null, offer('dayz_pc', ['beta']), offer('squad')]
  const titles = supportedTitlesWithBranches(catalogue, ['dayz_pc|beta', 'squad', 'rust_pc'])
  expect(titles.map(({ title }) => title)).toEqual(['rust_pc', 'squad'])
})

// Versions are compared as numbers, so the text `42` equals build 42, while `0` and `unknown`
// count as no known version.
it.each([
  [{ downloaded: true, version: 41 }, 'public', true],
  [{ downloaded: true, version: '42' }, 'public', false],
  [{ downloaded: true, version: '0' }, 'public', false],
  [{ downloaded: true, version: 'unknown' }, 'public', false],
  [{ downloaded: true, downloading: true, version: 41 }, 'public', false],
  [{ downloaded: false, version: 41 }, 'public', false],
  [{ downloaded: true, version: 41 }, 'beta', false],
])('%j on the branch %s has an update: %s', (status, name, expected) => {
  expect(hasTitleUpdate(offer('dayz_pc'), { name, installId: 'dayz_pc' }, status)).toBe(expected)
})
