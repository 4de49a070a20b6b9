/**
 * For a button that the second click of a double one must not press: the first has taken its line off a list, and the
 * next line has come under the pointer; or the first has opened what the second would close.
 */
export const isFirstClick = (event: MouseEvent) => event.detail < 2
