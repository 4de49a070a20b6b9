/** Files and keys travel as Base64. These throw on a text that is none. */
export function fromBase64(text: string) {
  const signs = atob(text)
  const bytes = new Uint8Array(signs.length)
  // Ten times as fast as `Uint8Array.from`, which counts for log files of many megabytes.
  for (let index = 0; index < signs.length; index++) bytes[index] = signs.charCodeAt(index)
  return bytes
}

export const textFromBase64 = (text: string) => new TextDecoder().decode(fromBase64(text))
