import { generateRandomPassword } from './randomText'

/**
 * Agents send integers of up to 64 bits: disk counters, CPU masks, Steam ids. A JavaScript number rounds them
 * from 2^53 on, so such integers become bigints, and go out again digit for digit.
 */

/** Nobody can guess it, so no text of an agent is mistaken for a marked integer. */
const MARK = `${generateRandomPassword()}:`

/** A quick first look that most messages end with. It may see an integer inside a text: that costs time only. */
const HAS_LONG_INTEGER = /[:,[\s-]\d{16,99}(?![\d.eE])/

/**
 * Texts, so that their digits are passed over, and integers that may be too long for a number. A text that never ends
 * reaches to the end of the message: else a broken one would be looked through anew from each of its quotes. A bigint of
 * millions of digits would take seconds.
 */
const TEXT_OR_LONG_INTEGER = /"[^"\\]*(?:\\.[^"\\]*)*(?:"|\\?$)|(?<![\d.eE+-])-?\d{16,99}(?![\d.eE])/gs

const MARKED_INTEGER = new RegExp(`"${MARK}(-?\\d+)"`, 'g')

/** A tree of a million files has 4 million; 200 kB from the network can unpack to more than the memory holds. */
const MAX_VALUES = 5_000_000

export function parseExactJson(text: string): unknown {
  if (hasTooManyValues(text)) throw new SyntaxError('The text holds too many values')
  if (!HAS_LONG_INTEGER.test(text)) return JSON.parse(text)

  const marked = text.replace(TEXT_OR_LONG_INTEGER, part =>
    part.startsWith('"') || Number.isSafeInteger(Number(part)) ? part : `"${MARK}${part}"`,
  )
  return JSON.parse(marked, (_key, value) =>
    typeof value === 'string' && value.startsWith(MARK) ? BigInt(value.slice(MARK.length)) : value,
  )
}

/** Counts what comes before a value. Long texts are mostly files in Base64, which `indexOf` passes quickest. */
function hasTooManyValues(text: string): boolean {
  if (text.length <= MAX_VALUES) return false
  let count = 0
  for (const sign of '[{,') {
    for (let at = text.indexOf(sign); at >= 0; at = text.indexOf(sign, at + 1)) {
      if (++count > MAX_VALUES) return true
    }
  }
  return false
}

export function writeExactJson(value: unknown, indent?: string): string {
  try {
    return JSON.stringify(value, undefined, indent)
  } catch {
    // A bigint is what stops it, or else the second attempt fails alike.
    const mark = (_key: string, part: unknown) => (typeof part === 'bigint' ? `${MARK}${part}` : part)
    return JSON.stringify(value, mark, indent).replace(MARKED_INTEGER, '$1')
  }
}

/** A copy without ties to the original or to Vue, which can also cross to the host. */
export function plainCopy<Value>(value: Value): Value {
  return value === undefined ? value : (parseExactJson(writeExactJson(value)) as Value)
}
