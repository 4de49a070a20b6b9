import { computed, ref } from 'vue'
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
import { askWebhooks, updateWebhook } from './storedWebhooks'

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
    const listed = await askWebhooks(agent)
    if (listed.status === 'error') return listed

    const now = listed.webhooks.find(({ id }) => id === before.id) ?? before
    const [base, theirs] = [before, now].map(hook => typedSettingsOf(draftOf(hook)))
    const settings = merge({ base: base!, mine: typedSettingsOf(typed), theirs: theirs! })
    const target = kindOf(typed).isWildcard ? targetOf(typed) : undefined
    const reply = await updateWebhook(agent, now, settings, target)
    if (reply.status === 'error') return reply
    const saved = recordOf(now, settings)
    begin(saved, savedDraft(saved, typed))
    return { status: 'ok' as const, saved }
  }

  return { draft, changes, begin, save }
}
