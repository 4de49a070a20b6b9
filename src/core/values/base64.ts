/** Files and keys travel as Base64. Reading throws on a text that is none. */
export function fromBase64(text: string) {
  const signs = atob(text)
  const bytes = new Uint8Array(signs.length)
  // Ten times as fast as `Uint8Array.from`, which counts for log files of many megabytes.
  for (let index = 0; index < signs.length; index++) bytes[index] = signs.charCodeAt(index)
  return bytes
}

export function toBase64(bytes: Uint8Array) {
  let signs = ''
  for (const byte of bytes) signs += String.fromCharCode(byte)
  return btoa(signs)
}

export const textFromBase64 = (text: string) => new TextDecoder().decode(fromBase64(text))
