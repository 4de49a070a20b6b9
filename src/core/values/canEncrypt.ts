/** Browsers encrypt and compute digests only for pages that came over HTTPS or from this computer. */
export const canEncrypt = () => globalThis.crypto?.subtle !== undefined
