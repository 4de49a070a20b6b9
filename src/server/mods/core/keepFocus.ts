import { nextTick } from 'vue'

/** Work that moves the line with the pressed button would take the focus from it. */
export async function keepFocus(work: Promise<unknown>) {
  const focused = document.activeElement
  await work
  await nextTick()
  const isLost = document.activeElement === document.body
  if (isLost && focused instanceof HTMLElement) focused.focus({ preventScroll: true })
}
