import { isBrowserMode } from '@/core/browserMode'
import { connectAgent } from './openConnection'
import { checkAgentAvailability } from './probes'
import { checkPasswordIntegrity, loadConnections } from './savedConnections'
import { restoreConnections } from './upkeep'

const PROBE_GAP_MS = 500
const CONNECT_DELAY_MS = 200

/**
 * Gives the saved agents their connections, looks for one after the other and connects those that want it. When they
 * can't be read, `savedAgentsUnreadable` says so; calling again then tries anew.
 */
export async function startAgents() {
  const saved = await takeSavedAgents().catch(() => []) // reported where the list is read
  saved.forEach(({ name, autoConnect }, place) =>
    setTimeout(async () => {
      const isThere = await checkAgentAvailability(name)
      if (isThere && autoConnect && !isBrowserMode()) setTimeout(connectAgent, CONNECT_DELAY_MS, name)
    }, place * PROBE_GAP_MS),
  )
}

async function takeSavedAgents() {
  const { valid, issues } = await checkPasswordIntegrity()
  if (!valid) {
    console.error('⚠️ PASSWORD INTEGRITY WARNING ⚠️')
    console.error('Some agent connections are missing passwords:', issues)
    console.error('These agents will not be able to connect. Please reconfigure them.')
  }
  await restoreConnections()
  return loadConnections()
}
