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
    const isFloat = type === FLOAT || text?.includes('.') === true
    return {
      name: attributes.get('name') ?? '',
      type,
      value: isFloat ? numberIn(text, 0) : integerIn(text, 0),
      isFloat,
    }
  },
  write({ attributes }, { value }) {
    const text = attributes.get('value')
    // What is no number reads as 0 and stays until another value is given.
    if (value !== 0 || text === undefined || Number.isFinite(Number.parseFloat(text)))
      attributes.set('value', String(value))
  },
}
