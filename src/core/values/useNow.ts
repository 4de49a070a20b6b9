import { onScopeDispose, readonly, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'

/** The time in milliseconds since 1970, renewed every `everyMs` while the component lives. */
export function useNow(everyMs = 1_000) {
  const now = ref(Date.now())
  const timer = setInterval(() => (now.value = Date.now()), everyMs)
  onScopeDispose(() => clearInterval(timer))
  return readonly(now)
}

/**
 * The whole seconds left until a time in milliseconds since 1970; 0 when it has passed or there is none. Its clock
 * only runs while there are any.
 */
export function useCountdown(end: MaybeRefOrGetter<number | null | undefined>) {
  const secondsLeft = ref(0)
  watch(
    () => toValue(end) ?? 0,
    (moment, _before, onCleanup) => {
      const timer = setInterval(tick, 250)
      onCleanup(() => clearInterval(timer))
      tick()
      function tick() {
        secondsLeft.value = Math.max(0, Math.ceil((moment - Date.now()) / 1_000))
        if (secondsLeft.value === 0) clearInterval(timer)
      }
    },
    { immediate: true, flush: 'sync' },
  )
  return readonly(secondsLeft)
}
