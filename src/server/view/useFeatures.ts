import { computed, ref, watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import { useLoad } from '@/core/asking/useLoad'
import type { LiveServer } from '@/core/servers/liveServers'
import { isFeatureAvailable } from '../availableFeatures'

const PATIENCE_MS = 500

/**
 * What the agent can do for the server's game: undefined at first, false while it hasn't said. The view waits for it only
 * a moment, but a later answer counts too.
 */
export function useFeatures(live: LiveServer) {
  const { content, failure, load } = useLoad(
    (title: string) => askAgent(live.agent, 'title_features', { title }),
    reply => reply.parameters?.features ?? false,
  )
  const isLate = ref(false)

  watch(
    () => live.record && (live.record.title ?? ''),
    title => {
      if (title === undefined) return
      setTimeout(() => (isLate.value = true), PATIENCE_MS)
      void load(title)
    },
    { immediate: true },
  )
  watch(content, told => {
    live.isMute = !isFeatureAvailable(told, 'A2S') && !isFeatureAvailable(told, 'Query')
  })

  return computed(() => content.value ?? (isLate.value || failure.value ? false : undefined))
}
