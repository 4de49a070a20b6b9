import { expect, it } from 'vitest'
import { applicationIconUrl } from '../theme/images'
import * as titles from './titles'

it('answers for a title that a newer agent knows and this manager does not', () => {
  expect(titles.getTitle('dayz_2_pc')).toBeNull()
  expect(titles.mapTitleName('dayz_2_pc')).toBe('dayz_2_pc')
  expect(titles.mapTitleIcon('dayz_2_pc')).toBe(applicationIconUrl)
  expect(titles.mapTitleModEcosystem(undefined)).toBe('')
  expect(titles.getStatusAlertKind('dayz_2_pc')).toBe('generic')
  expect(titles.getDeploymentConfig('dayz_2_pc')).toEqual({ basePort: 2300, portRules: null })
  expect(titles.hasFeature('constructor', 'modSupport')).toBe(false)
})

it('tells a title without an identifier from an unknown title', () => {
  expect(titles.getTitleIdentifier('scum')).toBeNull()
  expect(titles.getTitleIdentifier('dayz_2_pc')).toBe('dayz_2_pc')
})

it('lists mod crawlers, mod lists and fallback titles in the order of the catalogue', () => {
  expect(titles.getModCrawlers()).toEqual([
    { key: 'steam:workshop:dayz', titleKey: 'dayz_pc' },
    { key: 'bisystems:workshop:areforger', titleKey: 'arma_reforger_pc' },
    { key: 'steam:workshop:squad', titleKey: 'squad' },
    { key: 'steam:workshop:palworld', titleKey: 'palworld' },
    { key: 'steam:workshop:pzomboid', titleKey: 'pzomboid' },
  ])
  expect(titles.getModListKeys()).toEqual(['dayz', 'umod_rust', 'arma_platform', 'umod_7_days_to_die'])
  expect(titles.getSaneFallbackTitles()).toHaveLength(6)
})
