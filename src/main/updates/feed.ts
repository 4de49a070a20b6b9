import { createHash } from 'node:crypto'
import type { ReleaseInfo } from '@/bridge/channels'
import { explainFailure } from '../outside/fetchJson'
import { SECOND } from '../time'

/** Lies in the feed's folder beside the archives that it names. */
export const RELEASE_DOCUMENT = 'release.json'

export interface Release extends ReleaseInfo {
  files: ReleaseFile[]
}

interface ReleaseFile {
  name: string
  /** Bytes. */
  size: number
  /** In hexadecimal digits, as `sha512sum` prints it. */
  sha512: string
}

export interface Feed {
  /** A folder on the web, without a closing slash. */
  address: string
  userAgent: string
}

export async function readRelease(feed: Feed, life: AbortSignal): Promise<Release> {
  const signal = AbortSignal.any([life, AbortSignal.timeout(30 * SECOND)])
  const release: unknown = JSON.parse(String(await fetchFile(feed, RELEASE_DOCUMENT, signal)))
  if (!isRelease(release)) throw new Error(`${feed.address} describes no release`)
  return release
}

/** Gives the file's bytes only when size and sum are those of the release. */
export async function downloadFile(
  feed: Feed,
  { name, size, sha512 }: ReleaseFile,
  report: (percent: number) => void,
  life: AbortSignal,
): Promise<Buffer> {
  let lastPercent = 0
  const content = await fetchFile(feed, name, life, received => {
    if (received > size) throw new Error(`${name} is larger than the release says`)
    const percent = Math.floor((received / size) * 100)
    if (percent > lastPercent) report((lastPercent = percent))
  })
  const sum = createHash('sha512').update(content).digest('hex')
  if (sum !== sha512.toLowerCase()) throw new Error(`${name} arrived damaged`)
  return content
}

/** Whether a version such as "1.10.0" comes after another one. */
export function isNewer(version: string, than: string): boolean {
  return version.localeCompare(than, 'en', { numeric: true }) > 0
}

async function fetchFile(
  { address, userAgent }: Feed,
  name: string,
  signal: AbortSignal,
  onReceived?: (bytes: number) => void,
): Promise<Buffer> {
  const url = new URL(`${address}/${encodeURIComponent(name)}`)
  const isLoopback = ['127.0.0.1', '[::1]', 'localhost'].includes(url.hostname)
  if (url.protocol !== 'https:' && !isLoopback) throw new Error('Updates come over HTTPS only')

  let response: Response
  try {
    // A redirection could lead to an address without HTTPS.
    response = await fetch(url, { headers: { 'User-Agent': userAgent }, redirect: 'error', signal })
  } catch (cause) {
    throw explainFailure(url, cause as Error)
  }
  if (response.status !== 200 || !response.body) {
    await response.body?.cancel()
    throw new Error(`${url.host} answered with status ${response.status} for ${name}`)
  }

  const pieces: Uint8Array[] = []
  let received = 0
  for await (const piece of response.body) {
    pieces.push(piece)
    onReceived?.((received += piece.length))
  }
  return Buffer.concat(pieces)
}

function isRelease(value: unknown): value is Release {
  const { version, files } = (value ?? {}) as Partial<Release>
  return (
    typeof version === 'string' &&
    /^\d+(\.\d+)*$/.test(version) &&
    Array.isArray(files) &&
    files.every(
      file =>
        typeof file?.name === 'string' && typeof file.size === 'number' && typeof file.sha512 === 'string',
    )
  )
}
