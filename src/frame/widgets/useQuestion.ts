import { onBeforeUnmount, ref, type Ref } from 'vue'
import { useLayer } from './layers'

/** How many questions are open, in whatever dialogs. */
export const openQuestions = ref(0)

/** A dialog above all others that must be answered: `open` shows it and resolves with the answer. Escape means no. */
export function useQuestion(box: Readonly<Ref<HTMLElement | null>>) {
  const visible = ref(false)
  let answer: ((yes: boolean) => void) | undefined
  let isGone = false

  function open() {
    if (isGone) return Promise.resolve(false)
    answer?.(false) // a question that is replaced by the next one counts as refused
    if (!answer) openQuestions.value++
    visible.value = true
    return new Promise<boolean>(resolve => (answer = resolve))
  }

  function close(yes: boolean) {
    visible.value = false
    if (answer) openQuestions.value--
    answer?.(yes)
    answer = undefined
  }

  onBeforeUnmount(() => {
    isGone = true
    close(false)
  })
  useLayer(box, () => visible.value, { level: 60, keepsFocus: true, onEscape: () => close(false) })

  return { visible, open, close }
}
