export interface Column<Row> {
  /** Names the slot that draws the cell and, without one, the field that it shows. */
  key: string
  label: string
  /** Explains the heading. */
  title?: string
  /** Figures stand at the right, all digits of one width. */
  num?: boolean
  /** Takes the room that the others leave. */
  wide?: boolean
  /** Makes the heading sort the lines by this value. */
  sort?: (row: Row) => string | number | null | undefined
}

export interface Sorting {
  key: string
  descending: boolean
}

/** Text as people sort it: without regard to case or accents, and 9 before 10. Lines without a value come last. */
export function sortRows<Row>(
  rows: readonly Row[],
  value: (row: Row) => string | number | null | undefined,
  descending: boolean,
  language: string,
): Row[] {
  const texts = new Intl.Collator(language, { numeric: true, sensitivity: 'base' })
  const sign = descending ? -1 : 1
  return rows
    .map(row => ({ row, value: value(row) }))
    .sort((one, other) => {
      const [a, b] = [one.value ?? '', other.value ?? '']
      if (a === '' || b === '') return Number(a === '') - Number(b === '')
      const order = typeof a === 'number' && typeof b === 'number' ? a - b : texts.compare(`${a}`, `${b}`)
      return sign * order
    })
    .map(({ row }) => row)
}
