/**
 * A button that is disabled while its work runs loses the focus, and the keyboard would have to find the way back.
 * It gets the focus again with the next chance to press it, unless the operator has gone elsewhere meanwhile.
 */
export function returnFocusAfterWork() {
  let last: EventTarget | null = null
  document.addEventListener('focusin', ({ target }) => {
    // The work may begin with a question, and end with its answer.
    if (!(target as Element).closest('[role="alertdialog"]')) last = target
  })
  document.addEventListener('pointerdown', () => (last = null))

  new MutationObserver(changes => {
    if (document.activeElement !== document.body) return
    const isBack = ({ target }: MutationRecord) =>
      target === last && !(target as Element).matches(':disabled')
    if (changes.some(isBack)) (last as HTMLElement).focus({ preventScroll: true })
  }).observe(document, { subtree: true, attributeFilter: ['disabled'] })
}
