import { computed, nextTick, onScopeDispose, ref, watch, type Ref } from 'vue'

/** So few that not even a slow machine halts noticeably while it draws them. */
const STEP = 12
/** A halt that is felt. */
const HALT_MS = 50

/** What is drawn of a long list: a few items at first, then more with every frame, by what the last ones have cost. */
export function useGrowingList<Item>(items: Readonly<Ref<readonly Item[]>>) {
  const limit = ref(STEP)
  let frame = 0
  let step = STEP

  function grow() {
    cancelAnimationFrame(frame)
    if (limit.value < items.value.length) frame = requestAnimationFrame(growOn)
  }
  function growOn() {
    const begunAt = performance.now()
    limit.value += step
    grow()
    void nextTick(() => {
      const costMs = performance.now() - begunAt
      if (costMs > HALT_MS) step = Math.max(STEP, step / 2)
      else if (costMs < HALT_MS / 2) step *= 2
    })
  }

  watch(
    () => items.value.length,
    (length, before = 0) => {
      // A list that a search made shorter goes on from there when it is long again.
      if (length > before + STEP) {
        limit.value = Math.max(STEP, Math.min(limit.value, before))
        step = STEP
      }
      grow()
    },
    { immediate: true },
  )
  onScopeDispose(() => cancelAnimationFrame(frame))

  return computed(() => items.value.slice(0, limit.value))
}
