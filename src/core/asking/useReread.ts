import { getCurrentScope, onScopeDispose } from 'vue'

const screens = new Map<string, (() => unknown)[]>()

/**
 * For work that may outlive its screen. What this returns reads anew what the screen shows; once that was left and opened
 * again, the new one reads in its place. `key` tells which screen it is.
 *
 *     const reread = useReread(`files ${keyOfServer(agent, server)}`, refresh)
 */
export function useReread<Result>(key: string, read: () => Result): () => Result {
  const mine = () => read()
  const open = (screens.get(key) ?? []) as (() => Result)[]
  screens.set(key, open)
  open.push(mine)
  if (getCurrentScope()) onScopeDispose(() => void open.splice(open.indexOf(mine), 1))
  return () => (open.includes(mine) ? mine : (open.at(-1) ?? mine))()
}
