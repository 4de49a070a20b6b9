/*
 * Starts a child process that sends files of a requested size, and a manager in this process that
 * saves them. First the manager and a plain browser tab fetch the same 200 MB by turns, which
 * gives the ratio. Then the manager alone saves 2 GB while the memory of this process is sampled.
 * Both ways share one sender, so its speed counts for both.
 */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser } from 'playwright-core'
import type { OutsideServices } from '../../simulator/outside'
import { memoryKeyring } from '../../simulator/services/keyring'
import { createUserData } from '../../simulator/userData'
import { startManager } from '../../src/main/start'

const ROUNDS = 5
const MEGABYTE = 1024 * 1024

/**
 * How long the manager takes to save a file of 200 MB, as a part of what the browser's own download takes, and by how much
 * the host's memory grows, in MB, while it saves one of 2 GB.
 */
export async function measureTransfers(browser: Browser, outside: OutsideServices) {
  const folder = await mkdtemp(join(tmpdir(), 'velmora-bench-'))
  // `silent` gives the child a piped stdout, from which the next line reads the port; tsx lets it
  // run TypeScript.
  const sender = fork('scripts/bench/bigFile.ts', { execArgv: ['--import', 'tsx'], silent: true })
  const [port] = (await once(sender.stdout!, 'data')) as [Buffer]
  const statusURL = `http://127.0.0.1:${String(port).trim()}`

  const userData = await createUserData([])
  const path = join(folder, 'saved')
  const manager = await startManager({
    userDataDir: userData.path,
    pageDir: 'build/page',
    headless: true,
    allowDebugging: true,
    secrets: memoryKeyring(),
    addresses: outside.hostAddresses(),
    globals: { outsideAddressOverrides: outside.pageAddresses() },
    // Each save gets this same path, so `save` removes the file before the next one.
    answerSaveDialog: () => path,
  })
  const own = await chromium.connectOverCDP(manager.shell.debuggingAddress!)
  const page = own.contexts()[0]!.pages()[0]!

  async function save(megabytes: number) {
    const start = performance.now()
    const reply = await page.evaluate(
      async ({ statusURL, token }) => {
        // This function runs in the page and sees nothing of this module, so its values come in as
        // an argument.
        const place = await desktopAPI!.chooseDownloadPlace('saved', false)
        const download = { id: 'bench', statusURL, username: 'a', password: 'b', token }
        return desktopAPI!.saveAgentFile(download, place!, 'saved')
      },
      { statusURL, token: String(megabytes) },
    )
    // Taken before the size is checked, so that the check does not count.
    const tookMs = performance.now() - start
    const { size } = await stat(path)
    if (!reply.success || size !== megabytes * MEGABYTE) throw new Error('The file did not come whole')
    await rm(path)
    return tookMs
  }

  const plain = await browser.newPage()
  async function saveInBrowser(megabytes: number) {
    const start = performance.now()
    // The wait for the download begins before the navigation, which could otherwise start it
    // unnoticed.
    const [download] = await Promise.all([
      plain.waitForEvent('download'),
      plain.goto(`${statusURL}/${megabytes}`).catch(() => {}), // it leads to no page
    ])
    // Resolves only when the download has finished.
    await download.path()
    const tookMs = performance.now() - start
    await download.delete()
    return tookMs
  }

  const ratios: number[] = []
  // A ratio above 1 means that the manager is slower: 600 ms against 400 ms gives 1.5.
  for (let round = 0; round < ROUNDS; round++) ratios.push((await save(200)) / (await saveInBrowser(200)))

  // Read after the rounds above, so memory that they left in use is not counted as growth.
  const before = process.memoryUsage().rss
  let highest = before
  const watching = setInterval(() => (highest = Math.max(highest, process.memoryUsage().rss)), 50)
  await save(2048)
  clearInterval(watching)

  await plain.close()
  await own.close()
  await manager.stop()
  await userData.remove()
  sender.disconnect()
  await rm(folder, { recursive: true })
  // The median, index 2 of 5, so that one disturbed round does not move the result.
  return {
    ratio: ratios.toSorted((one, other) => one - other)[Math.floor(ROUNDS / 2)]!,
    grownMegabytes: (highest - before) / MEGABYTE,
  }
}
