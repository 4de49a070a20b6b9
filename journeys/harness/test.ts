import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test as base } from 'vitest'
import { type AgentOptions, startAgent } from '../../simulator/agent/agent'
import { OutsideServices } from '../../simulator/outside'
import { memoryKeyring } from '../../simulator/services/keyring'
import { openInBrowser, shareBrowser } from './browserMode'
import { shareDesktop } from './desktop'
import { type StartState, startStateFor } from './startState'

export { expect }

const FAILURES = 'build/failures'

/**
 * A journey gets the started manager as `app` and its only agent as `agent`. What must be so before the start
 * is set with `test.override`, for a whole file or inside a `describe`.
 */
export const test = base
  .extend('mode', 'desktop' as 'desktop' | 'browser')
  .extend('agentOptions', {} as AgentOptions)
  /** What the manager finds stored when it starts, beside the saved agent. */
  .extend('stored', {} as Partial<StartState>)
  .extend('usualOutside', { scope: 'file' }, async ({}, { onCleanup }) => {
    const outside = await new OutsideServices().start()
    onCleanup(() => outside.stop())
    return outside
  })
  .extend('outside', ({ usualOutside }) => {
    usualOutside.reset()
    return usualOutside
  })
  .extend('agent', async ({ agentOptions }, { onCleanup }) => {
    const agent = await startAgent(agentOptions)
    onCleanup(() => agent.stop())
    return agent
  })
  .extend('getBrowser', { scope: 'file' }, async ({}, { onCleanup }) => {
    const { getBrowser, close } = shareBrowser()
    onCleanup(close)
    return getBrowser
  })
  .extend('keyring', { scope: 'file' }, () => memoryKeyring())
  .extend('desktop', { scope: 'file' }, async ({ usualOutside, keyring }, { onCleanup }) => {
    const desktop = shareDesktop(usualOutside, keyring)
    onCleanup(desktop.close)
    return desktop
  })
  .extend('app', async ({ mode, agent, stored, outside, desktop, getBrowser, task }, { onCleanup }) => {
    const state = startStateFor(agent, stored)
    const { app, close } =
      mode === 'desktop'
        ? await desktop.open(state, outside, agent)
        : await openInBrowser(await getBrowser(), state, outside, agent)

    onCleanup(async () => {
      if (task.result?.state === 'fail') {
        await mkdir(FAILURES, { recursive: true })
        const name = task.name.replace(/\W+/g, '-')
        await app.page.screenshot({ path: join(FAILURES, `${name}.png`) }).catch(() => {})
      }
      await close()
      expect(app.unexpectedErrors(), 'errors on the console').toEqual([])
    })
    return app
  })
