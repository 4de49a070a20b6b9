/**
 * For a line that opens by a press anywhere in it: whoever marks its text lets go there as well, and wants it marked. A
 * button in it means its press, whatever is marked, and a double click opens the line, though it marks a word.
 */
export function endsMarking({ target, currentTarget, detail }: MouseEvent) {
  const marked = getSelection()
  const isOnText = detail === 1 && !(target as Element).closest('button')
  return isOnText && marked?.type === 'Range' && marked.containsNode(currentTarget as Node, true)
}
