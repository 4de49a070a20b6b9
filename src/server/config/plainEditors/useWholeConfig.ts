/*
 * Keeps a server's configuration as one whole document, loads it at once and saves it after the
 * operator has answered how. The document, its loading and its mark for changes come from
 * useStoredConfig; added here are the question, a busy flag and a guard on leaving that looks at
 * the unsaved changes.
 */
import { ref } from 'vue'
import { holdAgent } from '@/core/connections/agentWork'
import { useLeaveGuard } from '@/core/editing/leaveGuard'
import { notify } from '@/core/notifications/notificationService'
import { tellFailure } from '@/core/notifications/notifyFailure'
import { aboutServer } from '@/core/servers/about'
import { pause } from '@/core/values/time'
import { useHotReloadPrompt } from '../hotReload'
import { useProvidedListQuestion } from '../../listQuestion'
import { useStoredConfig } from '../useStoredConfig'

const PAUSE_BEFORE_WRITE_MS = 1_000

/** A configuration that is edited without a schema: asks how to save it. `addTyped` adds what isn't in it yet. */
export function useWholeConfig(agent: string, server: string, addTyped?: () => void) {
  const stored = useStoredConfig(agent, server, useProvidedListQuestion())
  const processing = ref(false)
  const promptHotReload = useHotReloadPrompt()
  useLeaveGuard(() => stored.hasChanges.value)

  async function save() {
    if (!stored.config.value || processing.value) return
    const hotreload = await promptHotReload()
    // Only null stops here: undefined, from games with nothing to ask, goes on to the save like
    // true and false.
    if (hotreload === null) return
    // Runs after the question, so a cancelled save leaves the document alone, and before
    // stored.save, so the additions are in it by then.
    addTyped?.()
    processing.value = true
    await holdAgent(agent, pause(PAUSE_BEFORE_WRITE_MS))
    const reply = await stored.save(hotreload)
    const about = aboutServer(agent, server)
    if (reply?.status === 'ok') notify({ type: 'success', title: 'Game server configuration updated', about })
    else if (reply)
      tellFailure('Failed to update game server configuration', reply, { about, act: 'actions.save_changes' })
    processing.value = false
  }

  void stored.load()
  return { ...stored, processing, save }
}
