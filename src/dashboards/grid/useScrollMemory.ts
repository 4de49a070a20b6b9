import { watch, type Ref } from 'vue'

/** How far the boxes were scrolled when they were last on screen, in pixels. */
const places = new Map<string, number>()

/**
 * Brings a box back to where the operator left it, as soon as its content is that long again, unless it is scrolled
 * before. `contentHeight` is 0 until it is known. What it returns hears of all scrolling.
 */
export function useScrollMemory(
  name: string,
  box: Readonly<Ref<HTMLElement | null>>,
  contentHeight: () => number,
) {
  let wanted = places.get(name)

  watch(
    contentHeight,
    height => {
      if (!wanted || !height || !box.value) return
      if (box.value.scrollHeight - box.value.clientHeight < Math.floor(wanted)) return
      box.value.scrollTop = wanted
      wanted = undefined
    },
    { flush: 'post' },
  )

  return (scrollTop: number) => {
    wanted = undefined
    places.set(name, scrollTop)
  }
}
