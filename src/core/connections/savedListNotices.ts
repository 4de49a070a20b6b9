import type { SavedListNotice } from '@/bridge/channels'
import { until } from '../asking/until'
import { notify } from '../notifications/notificationService'
import { areTextsAwaited, translate } from '../texts/texts'
import { storedJson } from '../values/storedJson'

const toldUnencrypted = storedJson('told_unencrypted_passwords', false)

/** Tells the operator what became of the saved list, in a message that waits. */
export async function tellOfSavedList(told: SavedListNotice) {
  if (told.notice === 'unencrypted') {
    if (toldUnencrypted.read()) return
    toldUnencrypted.write(true)
  }
  await until(() => !areTextsAwaited.value) // the list is read while they are loading
  notify({
    type: told.notice === 'damaged' ? 'error' : 'warning',
    title: translate(`agents.saved_${told.notice}.title`),
    text: translate(`agents.saved_${told.notice}.text`, { ...told }),
    duration: 0,
  })
}
