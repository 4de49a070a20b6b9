import { computed, ref } from 'vue'
import { useFeatureFlagsStore } from '@/core/stores/featureFlags'

/** Whether this manager offers to sign in to the maker's account service. Packaged ones and browser mode don't. */
export function useLoginOffer() {
  const featureFlags = useFeatureFlagsStore()
  const isPackaged = ref(false)
  const oauthEnabled = ref(false)

  async function findOut() {
    const host = globalThis.desktopAPI
    if (!host) return
    const [info, isEnabled] = await Promise.allSettled([host.info(), host.oauthGetEnabled()])
    isPackaged.value = info.status === 'fulfilled' && info.value.isPackaged
    oauthEnabled.value = isEnabled.status === 'fulfilled' && isEnabled.value
  }

  const isOffered = computed(
    () => !isPackaged.value && oauthEnabled.value && featureFlags.isEnabled('desktop_oauth'),
  )
  return { isOffered, findOut }
}
