const normalise = (value: unknown) =>
  String(value ?? '')
    .toLowerCase()
    .trim()

/** The entries in which every word of the query appears: somewhere, by its letters in order, or with one slip. */
export function filterByFuzzyQuery<Item>(
  items: readonly Item[],
  query: string,
  fieldsOf: (item: Item) => readonly unknown[],
): readonly Item[] {
  const words = normalise(query).split(/\s+/).filter(Boolean)
  if (!words.length) return items
  return items.filter(item => {
    const fields = fieldsOf(item).map(normalise).filter(Boolean)
    return words.every(word => fields.some(field => matches(word, field)))
  })
}

function matches(word: string, field: string): boolean {
  if (field.includes(word)) return true
  if (word.length >= 2 && hasInOrder(field, word)) return true
  return word.length >= 4 && field.split(/[\s_\-./]+/).some(other => other && isOneSlipAway(word, other))
}

function hasInOrder(text: string, letters: string) {
  let found = 0
  for (const letter of text) if (letter === letters[found]) found++
  return found >= letters.length
}

/** One letter too many, missing or wrong, or two neighbours exchanged. */
function isOneSlipAway(word: string, other: string) {
  if (Math.abs(word.length - other.length) > 1) return false
  let at = 0
  while (at < word.length && word[at] === other[at]) at++
  const rest = (text: string, from: number) => text.slice(at + from)
  return (
    rest(word, 1) === rest(other, 1) ||
    rest(word, 1) === rest(other, 0) ||
    rest(word, 0) === rest(other, 1) ||
    (word[at] === other[at + 1] && word[at + 1] === other[at] && rest(word, 2) === rest(other, 2))
  )
}
