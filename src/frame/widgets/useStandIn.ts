import { nextTick, ref } from 'vue'
import { stopsIn } from './layers'

/**
 * For an entry of a long list that is drawn once it comes near what is in sight, if it `isFar`. Until then an element
 * with its text stands for it, which a search in the page finds. Bind `standIn` to it, in a box of its own.
 */
export function useStandIn(isFar: boolean) {
  const isDrawn = ref(!isFar || !CSS.supports('content-visibility', 'auto'))

  function noteSight({ skipped }: ContentVisibilityAutoStateChangeEvent) {
    if (!skipped) isDrawn.value = true
  }

  /** The Tab key can reach the stand-in before the entry is drawn: then the focus goes on into the entry. */
  async function passFocus({ target, relatedTarget: from }: FocusEvent) {
    const box = (target as Element).parentElement!
    const isFromBelow =
      from instanceof Node && box.compareDocumentPosition(from) & Node.DOCUMENT_POSITION_FOLLOWING
    isDrawn.value = true
    await nextTick()
    stopsIn(box)
      .at(isFromBelow ? -1 : 0)
      ?.focus()
  }

  const standIn = {
    // A press is for the line: the focus would go on to a button, and the space bar press that.
    style: { contentVisibility: 'auto', pointerEvents: 'none' } as const,
    tabindex: 0,
    onContentvisibilityautostatechange: noteSight,
    onFocus: passFocus,
  }
  return { isDrawn, standIn }
}
