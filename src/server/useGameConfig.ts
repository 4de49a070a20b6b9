/*
 * Keeps one server's game configuration current by listening on the shared bus. `load` assigns
 * nothing itself: a value gets in only through `take`, from an event that carries content. An
 * event without content triggers a new read.
 */
import { onScopeDispose, shallowRef } from 'vue'
import { useRepeats } from '@/core/asking/useRepeats'
import { wsBus } from '@/core/connections/wsBus'
import type { GameConfigDocument } from '@/core/protocol/gameConfig'
import type { ServerId } from '@/core/protocol/servers'
import { getTitleFamily } from '@/core/titles/titles'
import { readGameConfig } from './gameConfigRequests'

/** The configuration of a DayZ server, as it was last read or saved by any view; none for other games. */
export function useGameConfig(agent: string, server: string, title?: string) {
  const gameConfig = shallowRef<GameConfigDocument>()
  if (getTitleFamily(title) !== 'dayz') return gameConfig

  const repeats = useRepeats()
  const load = async () => repeats.noteReply(await readGameConfig(agent, server), load)
  function take(known: { agent: string; server: ServerId; content?: GameConfigDocument }) {
    // The bus carries events of other servers too.
    if (known.agent !== agent || known.server !== server) return
    if (known.content) gameConfig.value = known.content
    else void load()
  }

  // Subscribed before the first read, so no event during it is missed.
  wsBus.on('game-config', take)
  onScopeDispose(() => wsBus.off('game-config', take))
  void load()
  return gameConfig
}
