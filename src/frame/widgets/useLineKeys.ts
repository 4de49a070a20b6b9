/**
 * Keys for the lines of a list whose items are told apart only by their places. When one goes, the others keep their
 * fields: the browser's undo belongs to a field, and would change whatever item that shows by then.
 */
export function useLineKeys() {
  const keys: number[] = []
  let last = 0

  return {
    keyOf: (place: number) => (keys[place] ??= ++last),
    /** To be told before the item goes. */
    drop: (place: number) => void keys.splice(place, 1),
  }
}
