/** Texts whole, so that nothing inside them counts; then marks, numbers and names. */
const TOKENS = /"[^"\\]*(?:\\.[^"\\]*)*"|[{}[\],:]|[^\s{}[\],:"]+/g

/**
 * Prints JSON anew with nothing but the white space between its tokens changed: numbers, keys and their order
 * stay to the letter. Throws a `SyntaxError` for what isn't JSON.
 */
export function indentJson(text: string, indent: number | string = 2): string {
  const step = typeof indent === 'number' ? ' '.repeat(indent) : indent
  const parts: string[] = []
  let depth = 0
  let previous = ''
  for (const token of readTokens(text)) {
    const isEnd = token === '}' || token === ']'
    const isFirst = previous === '{' || previous === '['
    if (isEnd) depth -= 1
    const isOnNewLine = previous === ',' || isFirst !== isEnd // empty brackets stay together
    if (isOnNewLine) parts.push('\n', step.repeat(depth))
    if (previous === ':') parts.push(' ')
    if (token === '{' || token === '[') depth += 1
    parts.push(token)
    previous = token
  }
  return parts.join('')
}

/** The same on one line, without any white space between the tokens. */
export const compactJson = (text: string) => readTokens(text).join('')

/**
 * The text of a JSON object with one member set to a value, at its place or as the last one. Every other token stays
 * to the letter.
 */
export function setJsonMember(text: string, key: string, value: unknown): string {
  const tokens = readTokens(text)
  let depth = 0
  let place = -1 // of several members with one name the last counts
  tokens.forEach((token, at) => {
    if (depth === 1 && tokens[at + 1] === ':' && JSON.parse(token) === key) place = at + 2
    depth += depthOf(token)
  })
  if (place >= 0) {
    tokens.splice(place, endOfValue(tokens, place) - place, JSON.stringify(value))
    return tokens.join('')
  }
  const member = `${tokens.length > 2 ? ',' : ''}${JSON.stringify(key)}:${JSON.stringify(value)}`
  return [...tokens.slice(0, -1), member, '}'].join('')
}

const depthOf = (token: string) =>
  token === '{' || token === '[' ? 1 : token === '}' || token === ']' ? -1 : 0

function endOfValue(tokens: readonly string[], start: number): number {
  let depth = 0
  let at = start
  do depth += depthOf(tokens[at++]!)
  while (depth > 0)
  return at
}

/** Says why a text isn't JSON; nothing for a valid one. */
export function findJsonFault(text: string): string | undefined {
  try {
    JSON.parse(text)
    return undefined
  } catch (cause) {
    return (cause as SyntaxError).message
  }
}

function readTokens(text: string): string[] {
  JSON.parse(text)
  return text.match(TOKENS) ?? []
}
