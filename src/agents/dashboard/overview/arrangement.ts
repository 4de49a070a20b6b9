/** How the widgets of an overview are arranged. What is stored may come from other versions or be damaged. */

interface Named {
  id: string
}

/** The widgets in stored order, then those that the stored order doesn't know. */
export function orderWidgets<Widget extends Named>(stored: readonly unknown[], widgets: readonly Widget[]) {
  const storedIds = stored.map(entry => (entry as Named | null)?.id)
  const known = [...new Set(storedIds)].flatMap(id => widgets.find(widget => widget.id === id) ?? [])
  return [...known, ...widgets.filter(widget => !known.includes(widget))]
}

/** Puts one widget at the place of another, which moves towards the gap. */
export function moveWidget<Widget extends Named>(order: readonly Widget[], id: string, toPlaceOf: string) {
  const from = order.findIndex(widget => widget.id === id)
  const to = order.findIndex(widget => widget.id === toPlaceOf)
  if (from < 0 || to < 0) return [...order]
  return order.toSpliced(from, 1).toSpliced(to, 0, order[from]!)
}

const COLUMNS = 4

/** A whole number of columns, 1 to 4. */
export const limitSize = (size: number) => Math.min(Math.max(Math.round(size), 1), COLUMNS)

/**
 * The widths of widgets in their order, by id: the stored ones, else the defaults. A widget that nobody has sized takes
 * the rest of its row rather than leave a gap there, unless that is a single column.
 */
export function widgetSizes(
  widgets: readonly (Named & { defaultSize: number })[],
  stored: Readonly<Record<string, unknown>>,
) {
  const sizes = new Map<string, number>()
  let rest = COLUMNS
  for (const { id, defaultSize } of widgets) {
    const chosen = stored[id]
    const isChosen = typeof chosen === 'number' && Number.isFinite(chosen)
    const wanted = isChosen ? limitSize(chosen) : defaultSize
    const size = !isChosen && wanted > rest && rest > 1 ? rest : wanted
    sizes.set(id, size)
    rest = (size > rest ? COLUMNS : rest) - size || COLUMNS
  }
  return sizes
}
