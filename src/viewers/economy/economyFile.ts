import {
  childrenOf,
  DECLARATION,
  newElement,
  parseXml,
  printNode,
  printStart,
  type XmlDocument,
  type XmlElement,
  type XmlNode,
} from './xml'

/** What one kind of economy file holds, and how its records lie in the entries. */
export interface EconomyKind<Item extends { name: string }> {
  /** Of the root that an empty file gets with its first entry. */
  root: string
  /** Of an entry; other children of the root are none. */
  tag: string
  read(element: XmlElement): Item
  /** Puts the record into its element and leaves alone what the record doesn't hold. */
  write(element: XmlElement, item: Item, isNew: boolean): void
}

export interface Entry<Item> {
  /** Stays with the entry through every change, also of its name, which others may share. */
  id: number
  item: Item
}

/** The entries whose name holds the text, in any case. */
export function withName<Item extends { name: string }>(entries: readonly Entry<Item>[], text: string) {
  const wanted = text.trim().toLowerCase()
  return entries.filter(({ item }) => item.name.toLowerCase().includes(wanted))
}

export interface Edit<Item> {
  change?: ReadonlyMap<number, Item>
  add?: readonly Item[]
  remove?: ReadonlySet<number>
}

/**
 * An economy file that is being edited. The document is the master copy and the records are a view of it. The first
 * change writes and prints every entry; after that only what changed is, with the same outcome.
 */
export class EconomyFile<Item extends { name: string }> {
  entries: readonly Entry<Item>[]
  private readonly document: XmlDocument
  private readonly elements = new Map<number, XmlElement>()
  private readonly printed = new Map<XmlNode, string>()
  /** Entries that weren't written yet since the file was read. */
  private readonly unwritten: Set<number>
  private nextId: number

  /** Entries that another reading of the file already had, by their names, keep their ids. */
  constructor(
    private readonly kind: EconomyKind<Item>,
    text: string,
    before?: EconomyFile<Item>,
  ) {
    const root = newElement(kind.root)
    this.document = text.trim() ? parseXml(text) : { nodes: [root], root }
    this.nextId = before?.nextId ?? 0
    const known = new Map<string, number[]>()
    for (const { id, item } of before?.entries ?? [])
      known.set(item.name, [...(known.get(item.name) ?? []), id])
    this.entries = childrenOf(this.document.root, kind.tag).map(element =>
      this.enter(element, known.get(element.attributes.get('name') ?? '')?.shift()),
    )
    this.unwritten = new Set(this.elements.keys())
  }

  /** Does a part of what the first change would have to do; answers whether more is left. */
  prepare(count: number): boolean {
    for (const { id, item } of this.entries) {
      if (count <= 0) break
      if (!this.unwritten.delete(id)) continue
      this.printChild(this.write(id, item))
      count--
    }
    return this.unwritten.size > 0
  }

  /** Answers the file's new text. */
  edit({ change = new Map(), add = [], remove = new Set() }: Edit<Item>): string {
    const { root } = this.document

    if (remove.size) {
      const gone = new Set<XmlNode>([...remove].map(id => this.elements.get(id)!))
      root.children = root.children.filter(node => !gone.has(node))
      for (const id of remove) this.elements.delete(id)
      for (const node of gone) this.printed.delete(node)
    }
    const added = add.map(item => {
      const element = newElement(this.kind.tag, [['name', item.name]])
      this.kind.write(element, item, true)
      root.children.push(element)
      return this.enter(element)
    })

    const stays = this.entries.filter(({ id }) => !remove.has(id))
    const written = stays.map(entry => {
      const { id, item } = entry
      if (!this.unwritten.has(id) && !change.has(id)) return entry
      return { id, item: this.kind.read(this.write(id, change.get(id) ?? item)) }
    })
    this.entries = [...written, ...added]
    this.unwritten.clear()
    return this.print()
  }

  private enter(element: XmlElement, id = this.nextId++): Entry<Item> {
    this.elements.set(id, element)
    return { id, item: this.kind.read(element) }
  }

  private write(id: number, item: Item): XmlElement {
    const element = this.elements.get(id)!
    // A pasted name may bring blanks along, with which the game doesn't know it.
    if (item.name !== (element.attributes.get('name') ?? '')) element.attributes.set('name', item.name.trim())
    this.kind.write(element, item, false)
    this.printed.delete(element)
    return element
  }

  private print(): string {
    const { nodes, root } = this.document
    const children = root.children.filter(node => node.kind !== 'text' || node.text.trim())
    const isTextOnly = children.every(({ kind }) => kind === 'text' || kind === 'cdata')
    const lines = isTextOnly
      ? [printNode(root, 0)]
      : [`${printStart(root)}>`, ...children.map(node => this.printChild(node)), `</${root.tag}>`]
    const all = nodes.map(node => (node === root ? lines.join('\n') : printNode(node, 0)))
    return [DECLARATION, ...all].join('\n')
  }

  private printChild(node: XmlNode): string {
    let text = this.printed.get(node)
    if (text === undefined) this.printed.set(node, (text = printNode(node, 1)))
    return text
  }
}
