/*
 * Loads the built page once in a new tab and tells when it first painted content and how many
 * bytes its scripts take after gzip.
 */
import { gzipSync } from 'node:zlib'
import type { Browser } from 'playwright-core'
import { startGateway } from '../../src/gateway/gateway'

export async function measureStart(browser: Browser) {
  const gateway = await startGateway({ pageDir: 'build/page', knownKeys: 'build/bench-agent-keys.json' })
  const page = await browser.newPage()
  const scripts: Promise<number>[] = []
  // Listens before the page is opened, or the first scripts would be missed.
  page.on('response', response => {
    if (new URL(response.url()).pathname.endsWith('.js'))
      scripts.push(response.body().then(body => gzipSync(body).length))
  })
  await page.goto(gateway.url, { waitUntil: 'networkidle' })
  const paintMs = await page.evaluate(
    () => performance.getEntriesByName('first-contentful-paint')[0]?.startTime ?? NaN,
  )
  // The bodies have to be read while the page is still open.
  const sizes = await Promise.all(scripts)
  await page.close()
  await gateway.stop()
  return { paintMs, scriptBytes: sizes.reduce((sum, size) => sum + size, 0) }
}
