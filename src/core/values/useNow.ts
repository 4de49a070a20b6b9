import { computed, onScopeDispose, readonly, ref, toValue, type MaybeRefOrGetter } from 'vue'

/** The time in milliseconds since 1970, renewed every `everyMs` while the component lives. */
export function useNow(everyMs = 1_000) {
  const now = ref(Date.now())
  const timer = setInterval(() => (now.value = Date.now()), everyMs)
  onScopeDispose(() => clearInterval(timer))
  return readonly(now)
}

/** The whole seconds left until a time in milliseconds since 1970; 0 when it has passed or there is none. */
export function useCountdown(end: MaybeRefOrGetter<number | null | undefined>) {
  const now = useNow(250)
  return computed(() => Math.max(0, Math.ceil(((toValue(end) ?? 0) - now.value) / 1_000)))
}
