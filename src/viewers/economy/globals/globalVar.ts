/*
 * Converts a `var` entry to a record and back, taking the number format from the entry itself.
 */
import type { EconomyKind } from '../economyFile'
import { integerIn, numberIn } from '../fields'

export interface GlobalVar {
  name: string
  type: number
  value: number
  isFloat: boolean
}

const FLOAT = 1

export const globalsFile: EconomyKind<GlobalVar> = {
  root: 'variables',
  tag: 'var',
  read({ attributes }) {
    const text = attributes.get('value')
    const type = integerIn(attributes.get('type'), 0)
    // A dot is enough without the type: type 0 with "0.5" reads as 0.5, not 0.
    const isFloat = type === FLOAT || text?.includes('.') === true
    return {
      name: attributes.get('name') ?? '',
      type,
      value: valueIn(text, isFloat),
      isFloat,
    }
  },
  write({ attributes }, { value, isFloat }) {
    const text = attributes.get('value')
    // Text that already reads as this number stays, so "1.50" isn't rewritten as "1.5".
    if (text === undefined || value !== valueIn(text, isFloat)) attributes.set('value', String(value))
  },
}

const valueIn = (text: string | undefined, isFloat: boolean) => (isFloat ? numberIn : integerIn)(text, 0)
