import { askThroughLoss } from '@/core/asking/askThroughLoss'
import { fetchMod } from '@/core/mods/installMod'
import { isItemDownloaded, isUnregisteredModReply } from '@/core/mods/modReply'
import type { ModId } from '@/core/protocol/mods'
import { translate } from '@/core/texts/texts'
import { MINUTE, pause } from '@/core/values/time'
import { fetchFailure } from '../core/installFailures'
import type { PrepareMod } from '../core/prepareMod'
import { extractSubitems } from './subitems'

/** Both branches of the game share the agent's items. */
export const PZ_TITLE = 'pzomboid'

const WAIT_MS = 3 * MINUTE
const PAUSE_MS = 1_500

interface SubitemWait {
  end: 'ready' | 'notRegistered' | 'timeout'
  subitems: string[]
}

/**
 * Waits until the agent has an item and knows its subitems. One that is there without them is read anew, once; if it
 * still names none, the agent finds them when it installs the item. Time passes only while the agent answers.
 */
export async function waitForSubitems(agent: string, id: ModId): Promise<SubitemWait> {
  let isRebuilt = false
  let isUnregistered = false
  for (let waitedMs = 0; waitedMs < WAIT_MS; waitedMs += PAUSE_MS) {
    const reply = await askThroughLoss(agent, 'mod', { entity_id: Number(id), type: 'steam' })
    const subitems = extractSubitems(reply)
    const isThere = isItemDownloaded(reply)
    if (isThere && (subitems.length || isRebuilt)) return { end: 'ready', subitems }
    isUnregistered = isUnregisteredModReply(reply)
    if (isThere && !isUnregistered) {
      isRebuilt = true
      const item = { mod: String(id), universe: 'steam', title: PZ_TITLE } as const
      await askThroughLoss(agent, 'mod_rebuild', item, MINUTE)
    }
    await pause(PAUSE_MS)
  }
  return { end: isUnregistered ? 'notRegistered' : 'timeout', subitems: [] }
}

export const notRegistered = (modId: ModId) =>
  translate('ViewPzomboid.messages.shareModlistNotRegistered', { modId })

/** The agent refuses an item whose subitems it hasn't read, so it is downloaded and read first. */
export const prepareItem: PrepareMod = async (agent, id, title, follow) => {
  if (!(Number(id) > 0)) return translate('ViewPzomboid.messages.shareModlistInvalidId', { modId: id })
  follow?.('parsing')
  const read = () => askThroughLoss(agent, 'mod', { entity_id: Number(id), type: 'steam' })
  const first = await read()
  if (isItemDownloaded(first) && extractSubitems(first).length) return undefined

  const item = { entity_id: Number(id), title: PZ_TITLE }
  if (isItemDownloaded(first)) {
    // Perhaps for another game only: asked for, the agent takes it up for this one too.
    await askThroughLoss(agent, 'download_mod', item)
  } else {
    const follows = { began: () => follow?.('queued'), begun: () => follow?.('downloading') }
    const fetched = await fetchMod(agent, item, follows)
    // The agent can need longer to take it up than to download it.
    const isOpen = fetched.end === 'incomplete' && isUnregisteredModReply(await read())
    if (!isOpen && fetched.end !== 'done' && fetched.end !== 'notStarted') return fetchFailure(fetched, title)
  }

  follow?.('parsing')
  const { end } = await waitForSubitems(agent, id)
  if (end === 'notRegistered') return notRegistered(id)
  return end === 'timeout' ? translate('ViewPzomboid.messages.subitemsTimeout', { title }) : undefined
}
