import { onScopeDispose, shallowRef } from 'vue'

/** The longest pause between two `dragover` events of one drag. */
const SILENCE_MS = 1_000

/**
 * What a drag is over. Set it with every `dragover`: a drag that ends outside of the window is told to nobody, so the
 * mark goes by itself when these events stop.
 */
export function useDragMark<Mark>() {
  const mark = shallowRef<Mark>()
  let timer: ReturnType<typeof setTimeout> | undefined

  function setMark(next?: Mark) {
    clearTimeout(timer)
    mark.value = next
    if (next !== undefined) timer = setTimeout(setMark, SILENCE_MS)
  }
  onScopeDispose(() => clearTimeout(timer))

  return { mark, setMark }
}

/** Whether the pointer has left the element that hears of it, and not only moved on to another part of it. */
export const hasLeft = ({ currentTarget, relatedTarget }: DragEvent) =>
  !(relatedTarget instanceof Node && (currentTarget as Node).contains(relatedTarget))
