import { computed, ref, shallowRef } from 'vue'
import { useLoad } from '@/core/asking/useLoad'
import { holdAgent } from '@/core/connections/agentWork'
import { mergeEdits } from '@/core/editing/differences'
import { useLeaveGuard } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import { tellFailure } from '@/core/notifications/notifyFailure'
import type { GameConfigDocument } from '@/core/protocol/gameConfig'
import { plainCopy, writeExactJson } from '@/core/values/exactNumbers'
import { pause } from '@/core/values/time'
import { readGameConfig, writeGameConfig } from '../../gameConfigRequests'
import { useHotReloadPrompt } from '../hotReload'

const PAUSE_BEFORE_WRITE_MS = 1_000

/** A configuration that is read, edited and written as a whole. */
export function useWholeConfig(agent: string, server: string) {
  /** Undefined until it could be read: until then there is nothing to save. */
  const config = shallowRef<GameConfigDocument>()
  const saved = shallowRef<GameConfigDocument>()
  const processing = ref(false)
  const promptHotReload = useHotReloadPrompt()

  const hasChanges = computed(() => writeExactJson(config.value) !== writeExactJson(saved.value))
  useLeaveGuard(() => hasChanges.value)

  const { failure, load } = useLoad(
    () => readGameConfig(agent, server),
    ({ content }) => take(content),
  )

  /** Puts what the agent holds now beneath the edits. */
  function take(theirs: GameConfigDocument) {
    const edits = hasChanges.value && saved.value && { base: saved.value, mine: config.value! }
    config.value = edits ? mergeEdits({ ...edits, theirs }) : theirs
    return (saved.value = theirs)
  }

  async function save() {
    if (!config.value || processing.value) return
    const hotreload = await promptHotReload()
    if (hotreload === null) return
    processing.value = true
    await holdAgent(agent, pause(PAUSE_BEFORE_WRITE_MS))
    const now = await readGameConfig(agent, server)
    if (now.status === 'ok') take(now.content) // others may have saved since
    const sent = plainCopy(config.value)
    const reply = now.status === 'ok' ? await writeGameConfig(agent, server, sent, hotreload) : now
    if (reply.status === 'ok') {
      notify({ type: 'success', title: 'Game server configuration updated' })
      saved.value = sent
      await load() // the agent may have put values into another form
    } else {
      tellFailure('Failed to update game server configuration', reply)
      if (reply.mayBeDone) void load()
    }
    processing.value = false
  }

  void load()
  return { config, saved, failure, processing, hasChanges, load, save }
}
