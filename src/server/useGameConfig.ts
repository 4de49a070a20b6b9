import { onScopeDispose, shallowRef } from 'vue'
import { wsBus } from '@/core/connections/wsBus'
import type { GameConfigDocument } from '@/core/protocol/gameConfig'
import type { ServerId } from '@/core/protocol/servers'
import { getTitleFamily } from '@/core/titles/titles'
import { useLatest } from '@/core/asking/useLatest'
import { readGameConfig } from './gameConfigRequests'

/** The configuration of a DayZ server, as it was last read or saved; none for other games. */
export function useGameConfig(agent: string, server: string, title?: string) {
  const gameConfig = shallowRef<GameConfigDocument>()
  if (getTitleFamily(title) !== 'dayz') return gameConfig

  const ask = useLatest()
  async function load() {
    const isLatest = ask()
    const reply = await readGameConfig(agent, server)
    if (isLatest() && reply.status === 'ok') gameConfig.value = reply.content
  }
  function take(saved: { agent: string; server: ServerId; content: GameConfigDocument }) {
    if (saved.agent !== agent || saved.server !== server) return
    ask() // what was asked before is out of date
    gameConfig.value = saved.content
  }

  void load()
  wsBus.on('game-config-saved', take)
  onScopeDispose(() => wsBus.off('game-config-saved', take))
  return gameConfig
}
