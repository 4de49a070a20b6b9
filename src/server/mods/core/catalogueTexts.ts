/*
 * Gathers the wording of the mod catalogue widget in one object, each text looked up by its
 * translation key.
 */
import { translate } from '@/core/texts/texts'
import type { CatalogueTexts } from '@/frame/widgets/catalogue'

/**
 * It is a function, not a constant, so each call looks the texts up anew.
 */
export const catalogueTexts = (): CatalogueTexts => ({
  title: translate('ViewPzomboid.labels.modManagement'),
  entries: translate('pagination.entries'),
  search: translate('ViewPzomboid.labels.searchPlaceholder'),
  installed: translate('ViewPzomboid.labels.installed'),
  add: translate('ViewPzomboid.labels.add'),
  staged: translate('ViewPzomboid.labels.stagedMods'),
  noneStaged: translate('ViewPzomboid.labels.noStagedMods'),
  remove: translate('navigation.remove'),
  submit: translate('ViewPzomboid.labels.downloadAndAdd'),
  processing: translate('ViewPzomboid.labels.processing'),
  close: translate('shared.buttons.close'),
})
