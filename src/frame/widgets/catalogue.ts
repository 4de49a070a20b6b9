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

/** A catalogue made ready for searching: lower-casing 50,000 names takes longer than a frame. */
export function createCatalogueSearch<Entry extends CatalogueEntry>(
  entries: readonly Entry[],
  nameOf: (entry: Entry) => string,
) {
  const texts = entries.map(entry => `${nameOf(entry)}\n${entry.id}`.toLowerCase())
  return (query: string): readonly Entry[] => {
    const wanted = query.toLowerCase()
    return wanted ? entries.filter((_, place) => texts[place]!.includes(wanted)) : entries
  }
}
