/** What a `Tree` shows: folders, which hold others, and what lies in them. */
export interface TreeItem<Self> {
  /** Tells it from all others in the tree. */
  path: string
  name: string
  /** What a folder holds, in its order; nothing else has any. */
  children?: readonly Self[]
  /** `children` aren't known yet, or couldn't be read. */
  state?: 'loading' | 'failed'
}

export interface TreeRow<Item> {
  item: Item
  /** 1 for what lies in no folder. */
  level: number
  parent?: Item
  /** The line under an open folder that has nothing to show. */
  note?: 'empty' | 'failed'
}

/** The lines of a tree from top to bottom, without what lies in closed folders. */
export function rowsOf<Item extends TreeItem<Item>>(
  items: readonly Item[],
  expanded: ReadonlySet<string>,
  level = 1,
  parent?: Item,
): TreeRow<Item>[] {
  return items.flatMap(item => {
    const row = { item, level, parent }
    if (!item.children || !expanded.has(item.path)) return [row]
    if (item.children.length) return [row, ...rowsOf(item.children, expanded, level + 1, item)]
    if (item.state === 'loading') return [row]
    return [row, { item, level: level + 1, parent: item, note: item.state ?? 'empty' }]
  })
}

/** The line after the last one that lies in the folder on the line `index`. */
export function endOfFolder(rows: readonly TreeRow<unknown>[], index: number) {
  const level = rows[index]?.level ?? 0
  const end = rows.findIndex((row, at) => at > index && row.level <= level)
  return end < 0 ? rows.length : end
}

/** What a search leaves of a tree: matches with all that they hold, and the folders on the way to them. */
export function searchTree<Item extends TreeItem<Item>>(
  items: readonly Item[],
  text: string,
): readonly Item[] {
  const wanted = text.toLowerCase()
  if (!wanted) return items
  const search = (among: readonly Item[]): Item[] =>
    among.flatMap(item => {
      if (item.name.toLowerCase().includes(wanted)) return [item]
      const children = search(item.children ?? [])
      return children.length ? [{ ...item, children }] : []
    })
  return search(items)
}
