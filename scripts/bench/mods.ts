import type { Locator } from 'playwright-core'
import { startAgent } from '../../simulator/agent/agent'
import type { OutsideServices } from '../../simulator/outside'
import { openManager } from './manager'
import { traceTasks } from './tasks'

const COUNT = 400
/** For what the page still does after the last mod has come. */
const SETTLE_MS = 2_000

/** How long the page works, in ms, to show the mods of a server: in its mods tab, and in the raw view. */
export async function measureManyMods(outside: OutsideServices) {
  const agent = await startAgent()
  const numbers = Array.from({ length: COUNT }, (_, number) => number)
  const mods = numbers.map(id => ({ mod_id: id + 1, folder: `@Mod ${id}`, level: id, server_mod: false }))
  agent.addServer({ id: 'dayz', title: 'dayz_pc', record: { mods } })
  const game = { mods: numbers.map(id => ({ modId: `A${id}`, name: `Mod ${id}`, version: '1.0' })) }
  agent.addServer({ id: 'arma', title: 'arma_reforger_pc', gameConfig: { game } })

  const { browser, page, open, close } = await openManager([agent], outside)
  const sum = (tasks: number[]) => tasks.reduce((total, ms) => total + ms, 0)

  /** What a press costs until the text has come. */
  async function measure(button: Locator, text: string) {
    await button.waitFor()
    await page.waitForTimeout(SETTLE_MS)
    const tasks = await traceTasks(browser, page, async () => {
      await button.click()
      await page.getByText(text).first().waitFor({ state: 'attached' })
      await page.waitForTimeout(SETTLE_MS)
    })
    return sum(tasks)
  }

  await open('/agent/agent-0/server/dayz')
  const tabMs = await measure(page.getByRole('tab', { name: 'Mods', exact: true }), `@Mod ${COUNT - 1}`)
  await open('/agent/agent-0/server/arma')
  await page.getByRole('tab', { name: 'Configuration', exact: true }).click()
  const rawMs = await measure(page.getByText('Raw', { exact: true }), 'Raw JSON Configuration')

  await close()
  return { tabMs, rawMs }
}
