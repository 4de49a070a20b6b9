/** JSON in which a `bigint` stands as a plain number: agents send integers that a double can't hold. */
export function writeJson(value: unknown): string {
  const mark = '\u0001'
  const text = JSON.stringify(value, (_, member) =>
    typeof member === 'bigint' ? `${mark}${member}${mark}` : member,
  )
  return text.replace(/"\\u0001(-?\d+)\\u0001"/g, '$1')
}
