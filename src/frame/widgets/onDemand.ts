import { defineAsyncComponent, defineComponent, h, shallowRef, type Component } from 'vue'
import NotLoaded from './NotLoaded.vue'

/**
 * A tab, or another large part of a screen, whose code is loaded when it first shows. If that fails, it says so and offers
 * another try; to open it again is one too. Until it is there, a template ref to it has none of its functions.
 *
 *     const backups = onDemand(() => import('../backups/ServerBackups.vue'))
 */
export function onDemand<Part extends Component>(load: () => Promise<{ default: Part }>) {
  const retry = shallowRef<() => void>()
  function tryAgain() {
    const again = retry.value
    retry.value = undefined
    again?.()
  }

  return defineAsyncComponent({
    loader: load,
    onError: (_cause, again) => (retry.value = again),
    delay: 0,
    loadingComponent: defineComponent({
      inheritAttrs: false,
      setup() {
        tryAgain()
        return () => retry.value && h(NotLoaded, { onRetry: tryAgain })
      },
    }),
  })
}
