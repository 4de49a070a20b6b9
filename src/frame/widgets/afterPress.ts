/**
 * Does what follows from leaving a field. While a press is what leaves it, that waits for the end of the press: otherwise
 * the page could change in between, and the pressed button would no longer be under the pointer to get its click.
 */
export function afterPress(act: () => void) {
  if (!document.documentElement.matches(':active')) return act()
  const end = new AbortController()
  const finish = () => {
    end.abort()
    act()
  }
  for (const event of ['pointerup', 'pointercancel', 'mouseup'])
    addEventListener(event, finish, { capture: true, signal: end.signal })
}

/** The same, unless another window has got the focus: whoever looks something up there goes on typing afterwards. */
export const afterLeaving = (act: () => void) => document.hasFocus() && afterPress(act)
