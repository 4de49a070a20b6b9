/*
 * Keeps one set of tokens in a file, encrypted when a keyring is there and as plain JSON
 * otherwise. Nothing is cached, so each read sees what other instances have written.
 */
import { readFile, rm } from 'node:fs/promises'
import { isMissing, replaceFile } from '../files/files'
import type { StoredSecrets } from '../files/storedSecrets'

export interface TokenSet {
  accessToken: string
  /** Empty when the service gave none. */
  refreshToken: string
  /** Seconds. */
  expiresIn: number
  scope: string
  /** Milliseconds since 1970. */
  expiresAt: number
}

export type TokenStore = ReturnType<typeof createTokenStore>

export function createTokenStore(path: string, secrets: StoredSecrets) {
  return {
    async storeTokens(tokens: Omit<TokenSet, 'expiresAt'>): Promise<TokenSet> {
      // Stored at 1,000,000 ms with 3,600 seconds to live, a token ends at 4,600,000 ms.
      const stored = { ...tokens, expiresAt: Date.now() + tokens.expiresIn * 1_000 }
      const text = JSON.stringify(stored)
      try {
        await replaceFile(path, (await secrets.canEncrypt()) ? await secrets.encrypt(text) : text)
      } catch (cause) {
        console.error('[OAuth] storeTokens failed:', cause)
        throw cause
      }
      return stored
    },

    async getTokens(): Promise<TokenSet | null> {
      try {
        const text = await readFile(path, 'utf8')
        // The file tells its own form, so plain tokens stay readable once a keyring exists.
        const isPlain = text.startsWith('{') // there was no keyring then
        return JSON.parse(isPlain ? text : await secrets.decrypt(text)) as TokenSet
      } catch (cause) {
        // A missing file just means signed out; other failures also give null, but with a warning,
        // and leave the file in place.
        if (!isMissing(cause)) console.warn('[OAuth] getTokens failed:', (cause as Error).message)
        return null
      }
    },

    // Never rejects, so signing out can go on to tell the page.
    clearTokens: () => rm(path, { force: true }).catch(() => {}),
  }
}
