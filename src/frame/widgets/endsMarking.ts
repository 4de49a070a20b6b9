/**
 * For a line that opens by a press anywhere in it: whoever marks its text lets go there as well, and wants it marked.
 * A button in it means its press, whatever is marked.
 */
export function endsMarking({ target, currentTarget }: MouseEvent) {
  const marked = getSelection()
  const isOnButton = (target as Element).closest('button')
  return marked?.type === 'Range' && !isOnButton && marked.containsNode(currentTarget as Node, true)
}
