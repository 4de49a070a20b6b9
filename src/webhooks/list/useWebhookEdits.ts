import { computed, ref } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { differingPaths } from '@/core/editing/differences'
import { mergeSaves } from '@/core/editing/mergeSaves'
import type { WebhookRecord } from '@/core/protocol/webhooks'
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

/** The edits of a stored hook, which others may change too. They go on after a save. */
export function useWebhookEdits(agent: string, webhook: () => WebhookRecord) {
  /** Only while the hook is edited. */
  const draft = ref<WebhookDraft>()
  /** The hook as it was when the edits began. */
  let before = webhook()
  let merge = mergeSaves(mergeHooks)

  const changes = computed(() =>
    draft.value ? differingPaths(settingsOf(draftOf(webhook())), settingsOf(draft.value)) : [],
  )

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
    const [base, mine, theirs] = [draftOf(before), typed, draftOf(now)].map(typedSettingsOf)
    const settings = merge({ base: base!, mine: mine!, theirs: theirs! })
    const reply = await askAgent(agent, 'update_webhook', {
      webhook_id: before.id,
      ...settings,
      ...(kindOf(typed).isWildcard && targetOf(typed)),
    })
    if (reply.status === 'error') return reply
    const saved = recordOf(now, settings)
    begin(saved, savedDraft(saved, typed))
    return { status: 'ok' as const, saved }
  }

  return { draft, changes, begin, save }
}
