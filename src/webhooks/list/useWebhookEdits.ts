import { computed, ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { differingPaths } from '@/core/editing/differences'
import { mergeSaves } from '@/core/editing/mergeSaves'
import { rememberSaves } from '@/core/editing/recentSaves'
import type { WebhookRecord, WebhookSettings } from '@/core/protocol/webhooks'
import {
  draftOf,
  kindOf,
  mergeHooks,
  recordOf,
  savedDraft,
  settingsOf,
  targetOf,
  typedSettingsOf,
  type WebhookDraft,
} from '../rules/webhookDraft'

const saves = rememberSaves<WebhookSettings>()

/** The edits of a stored hook, which others may change too. They go on after a save. */
export function useWebhookEdits(agent: string, webhook: () => WebhookRecord) {
  /** Only while the hook is edited. */
  const draft = ref<WebhookDraft>()
  /** The hook as it was when the edits began. */
  let before = webhook()
  let merge = mergeSaves(mergeHooks)

  /** What isn't saved. Until the list has been read again, only the last save tells. */
  const changes = computed(() => {
    const typed = draft.value
    if (!typed) return []
    const [now = [], since = []] = [webhook(), before].map(hook =>
      differingPaths(settingsOf(draftOf(hook)), settingsOf(typed)),
    )
    return since.length ? now : []
  })

  function begin(hook = webhook(), form = draftOf(hook)) {
    before = hook
    merge = mergeSaves(mergeHooks)
    draft.value = form
  }

  /** Puts the edits on top of what the hook is by now. Tells what the agent holds then, or why it doesn't. */
  async function save() {
    const typed = draft.value!
    const listed = await askAgent(agent, 'list_webhooks', {})
    if (listed.status === 'error') return listed

    const now = listed.parameters?.webhooks?.find(({ id }) => id === before.id) ?? before
    const key = `${agent}\n${before.id}`
    const theirs = saves.correct(key, typedSettingsOf(draftOf(now)))
    const settings = merge({ base: typedSettingsOf(draftOf(before)), mine: typedSettingsOf(typed), theirs })
    const reply = await askAgent(agent, 'update_webhook', {
      webhook_id: before.id,
      ...settings,
      ...(kindOf(typed).isWildcard && targetOf(typed)),
    })
    if (reply.status === 'error') return reply
    saves.add(key, theirs, settings)
    const saved = recordOf(now, settings)
    begin(saved, savedDraft(saved, typed))
    return { status: 'ok' as const, saved }
  }

  return { draft, changes, begin, save }
}
