import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { resolveInside } from './resolveInside'

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.gif': 'image/gif',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.mjs': 'text/javascript',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.txt': 'text/plain; charset=utf-8',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
}

/** A file of the built page by the path of its address; nothing for any other. */
export async function readPageFile(pageDir: string, pathname: string) {
  try {
    const path = decodeURIComponent(pathname).replace(/\/$/, '/index.html')
    const file = resolveInside(pageDir, path.slice(1))
    return { content: await readFile(file), type: CONTENT_TYPES[extname(file)] ?? 'application/octet-stream' }
  } catch {
    return undefined
  }
}
