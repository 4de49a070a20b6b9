/**
 * For a button that takes its own line off a list at once. The list closes up, so the second click of a double one would
 * hit the next line.
 */
export const isFirstClick = (event: MouseEvent) => event.detail < 2
