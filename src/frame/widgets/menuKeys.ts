const itemsIn = (panel: HTMLElement | null) => [
  ...(panel?.querySelectorAll<HTMLElement>('.menu-item:not(:disabled)') ?? []),
]

/** Which way an arrow key leads; 0 for other keys and in fields, which have their own use for them. */
export function arrowStep({ key, altKey, target }: KeyboardEvent) {
  const isField = target instanceof Element && target.matches('input, select, textarea')
  return altKey || isField ? 0 : ({ ArrowDown: 1, ArrowUp: -1 }[key] ?? 0)
}

/** Moves the focus among the items of a menu, round and round; from elsewhere to the first or the last. */
export function focusItem(panel: HTMLElement | null, step: number) {
  const all = itemsIn(panel)
  const at = all.indexOf(document.activeElement as HTMLElement)
  all.at(at < 0 ? Math.min(step, 0) || 0 : (at + step) % all.length)?.focus()
}

export const isOnItem = ({ target }: Event) => target instanceof Element && !!target.closest('.menu-item')
