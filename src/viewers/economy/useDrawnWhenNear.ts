import { ref, watch, type Ref } from 'vue'
import type { Entry } from './economyFile'

/** All of them, if the browser doesn't tell what comes near. */
const DRAWN_AT_ONCE = CSS.supports('content-visibility', 'auto') ? 30 : Infinity

/**
 * Which entries of a long list are drawn: the first ones, the last one, to which the Tab key comes back from what
 * follows, and the others once they have come near what is in sight, since a search that is cleared by one key brings
 * all of them back. What stands for an entry has `content-visibility` and tells `noteSight` of its
 * `contentvisibilityautostatechange`.
 */
export function useDrawnWhenNear<Item>(found: Readonly<Ref<readonly Entry<Item>[]>>) {
  const drawn = ref(new Set<number>())

  watch(
    found,
    list => {
      const kept = list.filter(
        ({ id }, at) => at < DRAWN_AT_ONCE || at === list.length - 1 || drawn.value.has(id),
      )
      drawn.value = new Set(kept.map(({ id }) => id))
    },
    { immediate: true },
  )

  function noteSight(id: number, { skipped }: ContentVisibilityAutoStateChangeEvent) {
    if (!skipped) drawn.value.add(id)
  }

  return { drawn, noteSight }
}
