import { readonly, shallowRef } from 'vue'
import { notify } from '../notifications/notificationService'

/**
 * Holds a control busy while its act runs. `busy` names the act, and is clear again however that ends. The act shows
 * its own outcome; one that throws shows its message. Nothing else starts meanwhile.
 */
export function useBusy<Act extends string = string>() {
  const busy = shallowRef<Act>()

  async function run<Result>(name: Act, act: () => Promise<Result>): Promise<Result | undefined> {
    if (busy.value !== undefined) return undefined
    busy.value = name
    try {
      return await act()
    } catch (cause) {
      console.error(`[${name}]`, cause)
      notify({ type: 'error', title: cause instanceof Error ? cause.message : String(cause) })
      return undefined
    } finally {
      busy.value = undefined
    }
  }

  return { busy: readonly(busy), run }
}
