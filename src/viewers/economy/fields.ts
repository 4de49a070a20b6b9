import { childOf, childrenOf, newElement, removeChild, setText, textOf, type XmlElement } from './xml'

/** The leading whole number of a text: "12.7" is 12, "15kg" is 15. */
export function integerIn(text: string | undefined, otherwise: number): number {
  const digits = /^\s*[-+]?\d+/.exec(text ?? '')
  return digits ? Number(digits[0]) : otherwise
}

/** The leading decimal number of a text, with fraction and exponent. */
export function numberIn(text: string | undefined, otherwise: number): number {
  const number = Number.parseFloat(text ?? '')
  return Number.isFinite(number) ? number : otherwise
}

export function readCount(element: XmlElement, tag: string, otherwise: number): number {
  return integerIn(textOf(childOf(element, tag)), otherwise)
}

/** An entry gets a count that it lacked once it is another than the usual one. A text that says so already stays. */
export function writeCount(
  element: XmlElement,
  tag: string,
  value: number | '',
  usual: number,
  isNew: boolean,
) {
  if (!isNew && value === readCount(element, tag, usual)) return
  setText(childOf(element, tag) ?? append(element, tag), String(value))
}

export const readFlags = <Flag extends string>(element: XmlElement, usual: Record<Flag, number>) => {
  const flags = childOf(element, 'flags')?.attributes
  const names = Object.keys(usual) as Flag[]
  return Object.fromEntries(names.map(name => [name, integerIn(flags?.get(name), usual[name])])) as Record<
    Flag,
    number
  >
}

export function writeFlags<Flag extends string>(
  element: XmlElement,
  flags: Record<Flag, number>,
  usual: Record<Flag, number>,
  isNew: boolean,
) {
  const names = Object.keys(usual) as Flag[]
  const isWanted = isNew || names.some(name => flags[name] !== usual[name])
  const child = childOf(element, 'flags') ?? (isWanted ? append(element, 'flags') : undefined)
  if (!child) return
  for (const name of names) {
    const text = child.attributes.get(name)
    const stays = text !== undefined && integerIn(text, usual[name]) === flags[name]
    if (!stays) child.attributes.set(name, String(flags[name]))
  }
}

export const readName = (element: XmlElement, tag: string) =>
  childOf(element, tag)?.attributes.get('name') ?? ''

/** A child that has no name says something else, and stays until a name is chosen. */
export function writeName(element: XmlElement, tag: string, name: string) {
  if (name === readName(element, tag)) return
  if (name) (childOf(element, tag) ?? append(element, tag)).attributes.set('name', name)
  else removeChild(element, childOf(element, tag))
}

export const readNames = (element: XmlElement, tag: string) =>
  childrenOf(element, tag).flatMap(({ attributes }) => attributes.get('name') || [])

/** Children without a name are no part of the list and stay. */
export function writeNames(element: XmlElement, tag: string, names: readonly string[]) {
  const present = readNames(element, tag)
  for (const child of childrenOf(element, tag)) {
    const name = child.attributes.get('name')
    if (name && !names.includes(name)) removeChild(element, child)
  }
  for (const name of names) if (!present.includes(name)) append(element, tag).attributes.set('name', name)
}

export function append(element: XmlElement, tag: string): XmlElement {
  const child = newElement(tag)
  element.children.push(child)
  return child
}
