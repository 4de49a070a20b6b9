/**
 * Writes `replacement` over the text from `index` on. Agents put a blank between date and time; a "T" over it makes
 * the ISO form.
 */
export const replaceAt = (text: string, index: number, replacement: string) =>
  text.slice(0, index) + replacement + text.slice(index + replacement.length)
