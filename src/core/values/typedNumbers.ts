/** Numbers as people write them. German thousands, for one, have points: "4.500". */

const GROUPED = /^[1-9]\d{0,2}(\.\d{3})+$/
const FIRST_NUMBER = /[-+]?(?:\d+(?:[.,]\d+)*|[.,]\d+)(?:e[-+]?\d+)?/i

/** "14'400" and "14 400", whose blank holds both parts together. A plain one may stand between two numbers. */
const SPACED = /(?<=\d)['’\u00a0\u2009\u202f](?=\d{3}(?!\d))/g

/** For whole numbers: without the points between thousands, if that is what its points are. */
export const withoutGroups = (text: string) => (GROUPED.test(text) ? text.replaceAll('.', '') : text)

/**
 * The first number of a pasted text, as a number field takes it; empty if it has none. A comma is a point where decimals
 * are allowed, or points stand before it; otherwise it stands between thousands.
 */
export function firstNumber(text: string, isWhole: boolean): string {
  const number = FIRST_NUMBER.exec(text.replaceAll(SPACED, ''))?.[0] ?? ''
  const [commas, points] = [',', '.'].map(mark => number.split(mark).length - 1) as [number, number]
  const isLast = commas === 1 && number.lastIndexOf(',') > number.lastIndexOf('.')
  if (isLast && (points > 0 || !isWhole)) return number.replaceAll('.', '').replace(',', '.')
  const plain = number.replaceAll(',', '')
  return isWhole || points > 1 ? withoutGroups(plain) : plain
}
