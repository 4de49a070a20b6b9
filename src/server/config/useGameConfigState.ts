import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { holdAgent } from '@/core/connections/agentWork'
import { notify } from '@/core/notifications/notificationService'
import { tellFailure } from '@/core/notifications/notifyFailure'
import type { GameConfigDocument } from '@/core/protocol/gameConfig'
import { aboutServer } from '@/core/servers/about'
import { pause } from '@/core/values/time'
import type { AskAboutLists } from '../listQuestion'
import { readKey, writeKey } from './configKeys'
import { escapeConfigNewlines, findFaults } from './configValues'
import type { GameConfigSchema } from './schemas/gameConfigSchema'
import { useStoredConfig } from './useStoredConfig'

const HISTORY_LENGTH = 50
const PAUSE_BEFORE_WRITE_MS = 500
const SAVED_SHOWS_MS = 3_000

interface ConfigChange {
  key: string
  oldValue: unknown
  newValue: unknown
  before: GameConfigDocument
  after: GameConfigDocument
}

export type SaveStatus = 'idle' | 'saving' | 'saved' | 'error'

/**
 * The configuration of a server while its form is open, and the way back and forth between the operator's changes.
 * `undefined` as a value means that the key is absent.
 */
export function useGameConfigState(
  agent: string,
  server: string,
  schema: GameConfigSchema,
  mayOverwrite: AskAboutLists,
) {
  const { config, saved, failure, hasChanges, load, save } = useStoredConfig(
    agent,
    server,
    mayOverwrite,
    // Flat configurations hold no real line breaks. In the others only what is edited gets them escaped.
    schema.style === 'key_value' ? escapeConfigNewlines : undefined,
  )
  /** The values that the operator has left fields with, by key. */
  const leftValues = shallowRef<GameConfigDocument>({})
  const saveStatus = ref<SaveStatus>('idle')
  const history = shallowRef<ConfigChange[]>([])
  const undone = shallowRef<ConfigChange[]>([])

  const ready = computed(() => config.value !== undefined)
  const processing = computed(() => saveStatus.value === 'saving')

  let statusTimer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(statusTimer))

  const getValue = (key: string) => readKey(config.value!, key, schema.style)
  const putValue = (key: string, value: unknown) =>
    (config.value = writeKey(config.value!, key, value, schema.style))

  function setValue(key: string, value: unknown) {
    const [before, oldValue] = [config.value!, getValue(key)]
    if (value === oldValue) return
    const after = putValue(key, value)
    if (after === before) return
    const change = { key, oldValue, newValue: value, before, after }
    history.value = [...history.value, change].slice(-HISTORY_LENGTH)
    undone.value = []
  }

  function undo() {
    const change = history.value.at(-1)
    if (!change) return
    // The document itself, where nothing else has changed it: a key that comes back finds its old place.
    if (config.value === change.after) config.value = change.before
    else putValue(change.key, change.oldValue)
    history.value = history.value.slice(0, -1)
    undone.value = [...undone.value, change]
  }

  function redo() {
    const change = undone.value.at(-1)
    if (!change) return
    if (config.value === change.before) config.value = change.after
    else putValue(change.key, change.newValue)
    undone.value = undone.value.slice(0, -1)
    history.value = [...history.value, change]
  }

  /** Judges a key's value for the operator to see, until it changes; it can be saved all the same. */
  const validateValue = (key: string) => (leftValues.value = { ...leftValues.value, [key]: getValue(key) })
  const validationErrors = computed(() =>
    Object.fromEntries(
      Object.entries(leftValues.value)
        .filter(([key, value]) => value === getValue(key))
        .map(([key, value]) => [key, findFaults(value, schema.validation[key])]),
    ),
  )

  async function saveConfig(hotreload?: boolean) {
    if (!ready.value || processing.value) return
    clearTimeout(statusTimer)
    saveStatus.value = 'saving'
    await holdAgent(agent, pause(PAUSE_BEFORE_WRITE_MS))
    const covered = { done: history.value, undone: undone.value }
    const reply = await save(hotreload)
    const about = aboutServer(agent, server)
    if (reply?.status !== 'ok') {
      // What may have been done is read again, and that tells.
      saveStatus.value = reply && !reply.mayBeDone ? 'error' : 'idle'
      if (reply) tellFailure('Failed to save configuration', reply, { about, act: 'actions.save_changes' })
      return
    }
    // What was edited, undone or redone during the write is still unsaved and can be taken back.
    history.value = history.value.filter(change => !covered.done.includes(change))
    undone.value = undone.value.filter(change => !covered.undone.includes(change))
    saveStatus.value = 'saved'
    statusTimer = setTimeout(() => (saveStatus.value = 'idle'), SAVED_SHOWS_MS)
    notify({ type: 'success', title: 'Configuration saved successfully', about })
  }

  return {
    config,
    saved,
    ready,
    failure,
    processing,
    saveStatus,
    hasChanges,
    validationErrors,
    canUndo: computed(() => history.value.length > 0),
    canRedo: computed(() => undone.value.length > 0),
    loadConfig: load,
    saveConfig,
    setValue,
    removeKey: (key: string) => setValue(key, undefined),
    /** For an editor that hands back the whole document; such edits stand outside of the history. */
    replaceConfig: (document: GameConfigDocument) => (config.value = document),
    undo,
    redo,
    validateValue,
  }
}
