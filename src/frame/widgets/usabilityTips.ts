import { storedJson } from '@/core/values/storedJson'

const KEY = 'usability-tips-dismissed'
const stored = storedJson<string[]>(KEY, [])

/** The ids of the tips that the operator has put away for good, in that order. */
export const getDismissedTips = () => stored.read()

export const getDismissedTipsCount = () => getDismissedTips().length

export function dismissTip(tipId: string) {
  const dismissed = getDismissedTips()
  if (!dismissed.includes(tipId)) stored.write([...dismissed, tipId])
}

/** Every tip shows again when its screen is opened the next time. */
export function resetAllTips() {
  const oldValue = localStorage.getItem(KEY)
  stored.remove()
  dispatchEvent(new StorageEvent('storage', { key: KEY, oldValue, storageArea: localStorage }))
}
