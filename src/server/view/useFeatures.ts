import { shallowRef, watch } from 'vue'
import { askAgent } from '@/core/asking/askAgent'
import type { TitleFeatures } from '@/core/protocol/titles'
import type { LiveServer } from '@/core/servers/liveServers'
import { isFeatureAvailable } from '../availableFeatures'

const TIMEOUT_MS = 500

/** What the agent can do for the server's game: false when it doesn't say in time, undefined until then. */
export function useFeatures(live: LiveServer) {
  const features = shallowRef<TitleFeatures | false>()

  watch(
    () => live.record && (live.record.title ?? ''),
    async title => {
      if (title === undefined) return
      const reply = await askAgent(live.agent, 'title_features', { title }, TIMEOUT_MS)
      const told = reply.status === 'ok' ? reply.parameters?.features : undefined
      live.isMute = !isFeatureAvailable(told, 'A2S') && !isFeatureAvailable(told, 'Query')
      features.value = told ?? false
    },
    { immediate: true },
  )

  return features
}
