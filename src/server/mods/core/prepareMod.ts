import { fetchMod } from '@/core/mods/installMod'
import type { ModId } from '@/core/protocol/mods'
import type { StagedState } from '@/frame/widgets/catalogue'
import { fetchFailure } from './installFailures'

/** Brings an item into the agent's repository, ready to be installed; else it answers why it isn't. */
export type PrepareMod = (
  agent: string,
  id: ModId,
  title: string,
  follow?: (state: StagedState) => void,
) => Promise<string | undefined>

export const prepareSteamMod: PrepareMod = async (agent, id, title, follow) => {
  const follows = { began: () => follow?.('queued'), begun: () => follow?.('downloading') }
  return fetchFailure(await fetchMod(agent, { entity_id: id }, follows), title)
}
