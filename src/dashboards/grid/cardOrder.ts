/** The order that an operator gives the cards of a dashboard, as the list of what names them. */

/** The cards as the order places them; those that it doesn't know yet come last. */
export function inOrder<Card>(
  cards: readonly Card[],
  order: readonly string[],
  nameOf: (card: Card) => string,
): Card[] {
  const places = new Map(order.toReversed().map((name, index) => [name, order.length - 1 - index]))
  const placeOf = (card: Card) => places.get(nameOf(card)) ?? order.length
  return cards.toSorted((one, other) => placeOf(one) - placeOf(other))
}

/**
 * The order once agents have told their cards: new ones come last. One that is gone keeps its place while `isAwaited`
 * says that its agent may still name it.
 */
export function renewedOrder(
  order: readonly string[],
  names: readonly string[],
  isAwaited: (name: string) => boolean,
): string[] {
  const known = new Set(names)
  const kept = order.filter(name => known.has(name) || isAwaited(name))
  return [...new Set([...kept, ...names])]
}

/** The order after a drop: the card stands beside its new neighbour, whatever lies between them unseen. */
export function movedBeside(
  order: readonly string[],
  moved: string,
  neighbour: string,
  side: 'before' | 'after',
): string[] {
  const others = order.filter(name => name !== moved)
  const place = others.indexOf(neighbour)
  return place < 0 ? [...order] : others.toSpliced(side === 'after' ? place + 1 : place, 0, moved)
}
