/**
 * An XML document as plain data: quick to change and to print, and all of it survives, whatever the editors know of it.
 */
export interface XmlElement {
  kind: 'element'
  /** Stays with the element, whatever changes in it. */
  id: number
  tag: string
  attributes: Map<string, string>
  children: XmlNode[]
}

/** A document type keeps its whole text. */
interface XmlText {
  kind: 'text' | 'cdata' | 'comment' | 'doctype'
  text: string
}

export type XmlNode = XmlElement | XmlText

export interface XmlDocument {
  nodes: XmlNode[]
  root: XmlElement
}

const kinds: Record<number, XmlText['kind']> = { 3: 'text', 4: 'cdata', 8: 'comment' }
const ELEMENT = 1
const DOCTYPE = 10

export function parseXml(text: string): XmlDocument {
  // Before the parser fills them in: a long one that is used often would halt the page.
  if (text.includes('<!ENTITY') && doctypeIn(text).text)
    throw new Error(
      'The file declares entities (<!ENTITY …>), which only its text keeps. Edit it in Raw mode.',
    )

  const parsed = new DOMParser().parseFromString(text, 'application/xml')
  const fault = parsed.getElementsByTagName('parsererror')[0]
  // Some browsers set the parser's words, in a `div`, between two lines of their own.
  if (fault) throw new Error(`XML parse error: ${(fault.querySelector('div') ?? fault).textContent?.trim()}`)

  const nodes = Array.from(parsed.childNodes)
    .flatMap(node => (node.nodeType === DOCTYPE ? [doctypeIn(text)] : toNode(node)))
    .filter(({ kind }) => kind !== 'text')
  return { nodes, root: nodes.find(node => node.kind === 'element')! }
}

/**
 * The parser keeps neither its entities nor how it was written. A comment before it may hold another one; `(?=(…))\1`
 * tries no longer comment when nothing follows this one, which could take for ever.
 */
const doctypeIn = (text: string): XmlText => ({
  kind: 'doctype',
  text:
    /^(?:(?=([^<]+|<!--[^]*?-->|<\?[^]*?\?>))\1)*(<!DOCTYPE[^[>]*(?:\[[^]*?\]\s*)?>)/.exec(text)?.[2] ?? '',
})

function toNode(node: ChildNode): XmlNode[] {
  if (node.nodeType !== ELEMENT) {
    const kind = kinds[node.nodeType]
    return kind ? [{ kind, text: node.nodeValue ?? '' }] : []
  }
  const element = node as Element
  const attributes = Array.from(element.attributes, ({ name, value }): [string, string] => [name, value])
  const children = Array.from(element.childNodes).flatMap(toNode)
  return [{ ...newElement(element.tagName, attributes), children }]
}

let lastId = 0

export const newElement = (tag: string, attributes: Iterable<[string, string]> = []): XmlElement => ({
  kind: 'element',
  id: ++lastId,
  tag,
  attributes: new Map(attributes),
  children: [],
})

export const childrenOf = ({ children }: XmlElement, tag: string) =>
  children.filter((node): node is XmlElement => node.kind === 'element' && node.tag === tag)

export const childOf = ({ children }: XmlElement, tag: string) =>
  children.find((node): node is XmlElement => node.kind === 'element' && node.tag === tag)

export const textOf = (element: XmlElement | undefined): string => (element ? contentOf(element).trim() : '')

const contentOf = (element: XmlElement): string =>
  element.children
    .map(node => (node.kind === 'element' ? contentOf(node) : node.kind === 'comment' ? '' : node.text))
    .join('')

/** An element that says so already keeps its comments. */
export function setText(element: XmlElement, text: string) {
  if (textOf(element) === text) return
  element.children = text ? [{ kind: 'text', text }] : []
}

export function removeChild({ children }: XmlElement, child: XmlNode | undefined) {
  const place = child ? children.indexOf(child) : -1
  if (place >= 0) children.splice(place, 1)
}

export const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>'

export const printXml = ({ nodes }: XmlDocument): string =>
  [DECLARATION, ...nodes.map(node => printNode(node, 0))].join('\n')

/** Pasted names can hold such characters, and a file with one can't be read any more. */
const NOT_IN_XML = /[^\t\n\r\x20-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu

const reference = (character: string) => `&#${character.charCodeAt(0)};`

/** Written as they are, line ends and tabs would be read as others, or as blanks. */
const escapeText = (text: string) =>
  text
    .replace(NOT_IN_XML, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('\r', reference)
const escapeAttribute = (text: string) =>
  escapeText(text)
    .replaceAll('"', '&quot;')
    .replace(/[\t\n]/g, reference)

const isBlank = (node: XmlNode) => node.kind === 'text' && !node.text.trim()

/** The start of an element, without what closes it. */
export function printStart({ tag, attributes }: XmlElement): string {
  let start = `<${tag}`
  for (const [name, value] of attributes) start += ` ${name}="${escapeAttribute(value)}"`
  return start
}

/** A node on lines of its own, indented by tabs. */
export function printNode(node: XmlNode, depth: number): string {
  const indent = '\t'.repeat(depth)
  if (node.kind !== 'element') return indent + printText(node)

  const start = indent + printStart(node)
  if (!node.children.length) return `${start}/>`
  const isTextOnly = node.children.every(({ kind }) => kind === 'text' || kind === 'cdata')
  const children = node.children.filter(child => !isBlank(child))
  if (isTextOnly && children.length) return `${start}>${printInline(children as XmlText[])}</${node.tag}>`
  const lines = children.map(child => printNode(child, depth + 1))
  return [`${start}>`, ...lines, `${indent}</${node.tag}>`].join('\n')
}

const printInline = (texts: XmlText[]) =>
  texts.length === 1
    ? printText(texts[0]!)
    : texts
        .map(node => printText(node, false))
        .join('')
        .trim()

function printText({ kind, text }: XmlText, isAlone = true): string {
  if (kind === 'comment') return `<!--${text}-->`
  if (kind === 'cdata') return `<![CDATA[${text}]]>`
  if (kind === 'doctype') return text
  return escapeText(isAlone ? text.trim() : text)
}
