/** `VISIBLE=1` shows the windows; everything else is the same. */
export const isHeadless = !process.env.VISIBLE
