import { computed, onScopeDispose, ref, watch, type Ref } from 'vue'

/** So few that not even a slow machine halts noticeably while it draws them. */
const STEP = 12

/** What is drawn of a long list: a few items at first, then more with every frame. */
export function useGrowingList<Item>(items: Readonly<Ref<readonly Item[]>>) {
  const limit = ref(STEP)
  let frame = 0

  function grow() {
    cancelAnimationFrame(frame)
    if (limit.value < items.value.length) frame = requestAnimationFrame(growOn)
  }
  function growOn() {
    limit.value += STEP
    grow()
  }

  watch(
    () => items.value.length,
    (length, before = 0) => {
      // A list that a search made shorter goes on from there when it is long again.
      if (length > before + STEP) limit.value = Math.max(STEP, Math.min(limit.value, before))
      grow()
    },
    { immediate: true },
  )
  onScopeDispose(() => cancelAnimationFrame(frame))

  return computed(() => items.value.slice(0, limit.value))
}
