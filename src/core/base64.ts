/** Files and keys travel as Base64. These throw on a text that is none. */
export const fromBase64 = (text: string) => Uint8Array.from(atob(text), sign => sign.charCodeAt(0))

export const textFromBase64 = (text: string) => new TextDecoder().decode(fromBase64(text))
