export interface CatalogueEntry {
  id: string | number
}

export type StagedState =
  'pending' | 'processing' | 'queued' | 'downloading' | 'parsing' | 'adding' | 'completed' | 'error'

/** What the operator has picked, and how far its installation has come. */
export interface Staged<Entry extends CatalogueEntry = CatalogueEntry> {
  entry: Entry
  state: StagedState
}

/** The words of a catalogue. */
export interface CatalogueTexts {
  title: string
  /** After the number of entries. */
  entries?: string
  search: string
  installed: string
  add: string
  staged: string
  noneStaged: string
  remove: string
  submit: string
  processing: string
  close: string
}

/** So many are made ready for the search in one go; lower-casing 50,000 names takes longer than a frame. */
const AT_ONCE = 2_000

/** Finds the entries whose name or id holds a text. */
export function createCatalogueSearch<Entry extends CatalogueEntry>(
  entries: readonly Entry[],
  nameOf: (entry: Entry) => string,
) {
  const texts: string[] = []
  function prepare(count: number) {
    for (const entry of entries.slice(texts.length, count))
      texts.push(`${nameOf(entry)}\n${entry.id}`.toLowerCase())
  }
  function prepareAhead() {
    prepare(texts.length + AT_ONCE)
    if (texts.length < entries.length) setTimeout(prepareAhead)
  }
  setTimeout(prepareAhead)

  return (query: string): readonly Entry[] => {
    const wanted = query.toLowerCase()
    if (!wanted) return entries
    prepare(entries.length)
    return entries.filter((_, place) => texts[place]!.includes(wanted))
  }
}
