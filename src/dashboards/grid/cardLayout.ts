/** Where the cards of a dashboard stand. Its long ones have thousands of pixels, of which few are in sight. */

export const GAP_PX = 8
const ROW_PX = 48
const CARD_PX = 140
/** Of cards that have room for large figures. */
const WIDE_CARD_PX = 162
const NARROWEST_CARD_PX = 264
const MOST_COLUMNS = 4

export const LARGEST_SIZE = 4

export const clampSize = (size: unknown) => Math.min(LARGEST_SIZE, Math.max(1, Math.round(Number(size)) || 1))

const PX_PER_SIZE = 250

/** The size of a card whose edge was dragged so far to the right. */
export const draggedSize = (size: number, byPx: number) => clampSize(size + Math.round(byPx / PX_PER_SIZE))

export const columnsFor = (widthPx: number) =>
  Math.min(MOST_COLUMNS, Math.max(1, Math.floor((widthPx + GAP_PX) / (NARROWEST_CARD_PX + GAP_PX))))

interface Place {
  key: string
  column: number
  /** How many columns it takes. */
  span: number
  top: number
  height: number
}

/** One after another, in the next line when the present one has no room; all cards of a line are as high as the highest. */
export function layOutCards(cards: readonly { key: string; size: number }[], columns: number): Place[] {
  const places: Place[] = []
  let line: Place[] = []
  let column = 0
  let top = 0

  function endLine() {
    const height = Math.max(0, ...line.map(place => place.height))
    for (const place of line) place.height = height
    top += height + GAP_PX
    line = []
    column = 0
  }

  for (const { key, size } of cards) {
    const span = Math.min(size, columns)
    if (column + span > columns) endLine()
    const place = { key, column, span, top, height: size > 1 ? WIDE_CARD_PX : CARD_PX }
    line.push(place)
    places.push(place)
    column += span
  }
  endLine()
  return places
}

/** The same for a list, which knows no sizes. */
export const layOutRows = (cards: readonly { key: string }[]): Place[] =>
  cards.map(({ key }, index) => ({
    key,
    column: 0,
    span: 1,
    top: index * (ROW_PX + GAP_PX / 2),
    height: ROW_PX,
  }))

export const placesBetween = (places: readonly Place[], fromPx: number, toPx: number) =>
  places.filter(({ top, height }) => top < toPx && top + height > fromPx)
