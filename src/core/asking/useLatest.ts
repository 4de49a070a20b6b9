import { getCurrentScope, onScopeDispose } from 'vue'

/**
 * Tells late answers apart. Call what it returns before asking, and the result of that call when the answer has come:
 * it is true if nothing newer was asked and the component still lives.
 *
 *     const isLatest = ask()
 *     const reply = await askAgent(…)
 *     if (isLatest()) rows.value = …
 */
export function useLatest() {
  let latest = 0
  let isGone = false
  if (getCurrentScope()) onScopeDispose(() => (isGone = true))
  return () => {
    const turn = ++latest
    return () => turn === latest && !isGone
  }
}
