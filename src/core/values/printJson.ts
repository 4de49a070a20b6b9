/** Texts whole, so that nothing inside them counts; then marks, numbers and names. */
const TOKENS = /"[^"\\]*(?:\\.[^"\\]*)*"|[{}[\],:]|[^\s{}[\],:"]+/g

/**
 * Prints JSON anew with nothing but the white space between its tokens changed: numbers, keys and their order
 * stay to the letter. Throws a `SyntaxError` for what isn't JSON.
 */
export function indentJson(text: string, indent = 2): string {
  const parts: string[] = []
  let depth = 0
  let previous = ''
  for (const token of readTokens(text)) {
    const isEnd = token === '}' || token === ']'
    const isFirst = previous === '{' || previous === '['
    if (isEnd) depth -= 1
    const isOnNewLine = previous === ',' || isFirst !== isEnd // empty brackets stay together
    if (isOnNewLine) parts.push('\n', ' '.repeat(depth * indent))
    if (previous === ':') parts.push(' ')
    if (token === '{' || token === '[') depth += 1
    parts.push(token)
    previous = token
  }
  return parts.join('')
}

/** The same on one line, without any white space between the tokens. */
export const compactJson = (text: string) => readTokens(text).join('')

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
