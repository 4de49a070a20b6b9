import type { Failure } from '../protocol/envelope'
import type { ServerId } from '../protocol/servers'

/** A file on an agent's host: below a server's folder, or behind a token that the agent has given for it. */
export type AgentFile = { server: ServerId; filepath: string } | { token: string }

export interface Progress {
  bytes: number
  /** Missing when the agent doesn't tell. */
  total?: number
}

export interface TransferOptions {
  /** Ends the transfer; its outcome is "canceled" then. */
  signal?: AbortSignal
  onProgress?(progress: Progress): void
}

export interface Canceled {
  status: 'canceled'
}

export type Outcome = { status: 'ok' } | Canceled | Failure

/** What the page may read until it releases it; it lies on the disk, so its size doesn't matter. */
export interface FetchedFile {
  status: 'ok'
  content: Blob
  release(): void
}

/** In whole per cent, for a bar; nothing while the size isn't known. */
export const percentOf = ({ bytes, total }: Progress) =>
  total ? Math.min(100, Math.round((bytes / total) * 100)) : undefined

export const failed = (details: string): Failure => ({ status: 'error', error: '', details })

export const canceled: Canceled = { status: 'canceled' }
