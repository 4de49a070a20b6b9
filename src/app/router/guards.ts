import {
  isNavigationFailure,
  NavigationFailureType,
  START_LOCATION,
  type NavigationGuardReturn,
  type RouteLocationNormalized,
} from 'vue-router'
import { mayLeave } from '@/core/editing/leaveGuard'
import { isBrowserMode } from '@/bridge/browserMode'
import { connectAgent, waitUntilReady } from '@/core/connections/openConnection'
import { checkAgentAvailability } from '@/core/connections/probes'
import { getConnection, isInUse } from '@/core/connections/registry'
import { releaseOtherConnections } from '@/core/connections/release'
import { restoreConnections } from '@/core/connections/startAgents'
import { useFeatureFlagsStore } from '@/core/stores/featureFlags'
import { useManagerStore } from '@/core/stores/manager'
import { usePinAuthStore } from '@/core/stores/pinAuth'
import { useSettingsStore } from '@/core/stores/settings'
import { firstPage } from '@/frame/sidebar/agentPages'
import { pagesOf } from '@/frame/sidebar/pagesOf'
import type { RouteGuard } from './routes'
import { screenIdentity } from './screenIdentity'
import { pauseTour } from '@/core/stores/tourNavigation'

type Route = RouteLocationNormalized

const PIN_TEST_MS = 100
const HOME = { name: 'default' }

async function loadedSettings() {
  const settings = useSettingsStore()
  if (!settings.isLoaded) await settings.initialize()
  return settings
}

/** The region comes first: until it is chosen, no other screen opens. */
export async function regionSetupGuard(to: Route): Promise<NavigationGuardReturn> {
  const settings = await loadedSettings()
  const featureFlags = useFeatureFlagsStore()
  if (!featureFlags.isLoaded) featureFlags.initialize()

  const isSetupRoute = to.name === 'region_setup'
  if (!settings.isSetupComplete && !isSetupRoute) return { name: 'region_setup' }
  if (settings.isSetupComplete && isSetupRoute) return HOME
}

export async function pinLockGuard(): Promise<NavigationGuardReturn> {
  const settings = await loadedSettings()
  const pinAuth = usePinAuthStore()
  const isUnlocked = () => pinAuth.isAuthenticated && pinAuth.isSessionValid
  if (!settings.isPinSet || !pinAuth.requirePinOnStartup || isUnlocked()) return

  console.log('[ROUTER] PIN authentication required')
  if (!pinAuth.showPinPrompt) pinAuth.requestPinPrompt('startup') // a new one forgets the wrong tries
  return new Promise(resolve => {
    const timer = setInterval(() => {
      if (!isUnlocked() && pinAuth.showPinPrompt) return
      clearInterval(timer)
      if (isUnlocked()) console.log('[ROUTER] PIN authentication successful, proceeding to route')
      else console.log('[ROUTER] PIN authentication cancelled')
      resolve(isUnlocked())
    }, PIN_TEST_MS)
  })
}

/** Where the operator has wanted to go last. */
let newest: Route | undefined
/** A guard that leads elsewhere starts a new navigation, for which the answer still holds. */
let hasAgreedToLeave = false

/** Asks for edits that would be lost, before any other guard has changed something. */
export async function leaveGuard(to: Route, from: Route): Promise<NavigationGuardReturn> {
  newest = to
  if (hasAgreedToLeave || screenIdentity(to) === screenIdentity(from)) return
  hasAgreedToLeave = await mayLeave()
  return hasAgreedToLeave
}

export function endLeaving() {
  hasAgreedToLeave = false
}

/** Whoever presses the link of the open screen wants to stay there, but the router asks no guard about it. */
export function noteStay(_to: Route, from: Route, failure?: unknown) {
  if (!isNavigationFailure(failure, NavigationFailureType.duplicated)) return
  newest = from
  const agent = agentOf(from)
  if (agent) returnTo(agent)
}

/** Whose screen it is. The form that changes an agent is there for every one, also while it can't be reached. */
const agentOf = ({ name, params }: Route) =>
  typeof params.label === 'string' && name !== 'agent_update' ? params.label : undefined

/** Makes an agent the current one again. A plain browser may have let go of it for the one that was awaited. */
function returnTo(agent: string | undefined) {
  const manager = useManagerStore()
  if (manager.agent === agent) return
  manager.setAgent(agent)
  if (isBrowserMode() && agent) void connectAgent(agent)
}

/** A route that names an agent opens once the agent is signed in; else the agent list does. */
export async function agentReadyGuard(to: Route, from: Route): Promise<NavigationGuardReturn> {
  if (!pauseTour(to, from)) return false

  const agent = agentOf(to)
  if (!agent) return

  if (from === START_LOCATION) {
    await restoreConnections() // the page was opened at this very address, before it knew any agent
    // Without "Auto-Connect on Startup" nothing connects it now, and waiting would be in vain.
    if (!isBrowserMode() && getConnection(agent)?.autoConnect === false) return HOME
  }
  const manager = useManagerStore()
  const former = manager.agent
  manager.setAgent(agent)
  console.log(`[ROUTER] Waiting for agent "${agent}" to become ready...`)
  const isReady = await becomesReady(agent)
  if (!isReady && manager.agent === agent) returnTo(former)
  if (newest === from) return false // the router puts back the address, which a step back has changed
  // The router would lead there also whoever has gone on elsewhere meanwhile.
  if (!isReady && newest === to) return HOME
}

async function becomesReady(agent: string) {
  if (isBrowserMode() && !(await openInBrowserMode(agent))) return false
  try {
    await waitUntilReady(agent)
    console.log(`[ROUTER] "${agent}" ready.`)
    return true
  } catch (cause) {
    console.warn(`[ROUTER] Agent "${agent}" failed to become ready:`, (cause as Error).message)
    return false
  }
}

/** Without a host only one agent is connected at a time: the one whose screen is opened. */
async function openInBrowserMode(agent: string) {
  const connection = getConnection(agent)
  if (connection && isInUse(connection)) {
    releaseOtherConnections(agent) // one that is still being opened would take its place
    return true
  }
  if (connection?.availability !== 'available' && !(await checkAgentAvailability(agent))) return false
  if (useManagerStore().agent !== agent) return false // the operator has gone on to another one
  return connectAgent(agent, { preflight: true })
}

/** Asks the guards that the matched records carry themselves, from the outermost inwards. */
export async function resolveRouteMetaGuard(to: Route, from: Route): Promise<NavigationGuardReturn> {
  for (const { meta } of to.matched) {
    const guard = meta.beforeResolve
    if (!guard) continue
    const results = await new Promise<unknown[]>(resolve => guard(to, from, (...args) => resolve(args)))
    if (results.length > 0) return results[0] as NavigationGuardReturn
  }
}

export const requireKnownAgent: RouteGuard = (to, _from, next) => {
  const agent = to.params.label
  if (typeof agent !== 'string' || !getConnection(agent)) return next(HOME)
  useManagerStore().setAgent(agent)
  next()
}

/** The host's own page is for those who are offered it; a link to one of its tabs is for everybody. */
export const leadToFirstPage: RouteGuard = (to, from, next) =>
  requireKnownAgent(to, from, elsewhere => {
    const label = String(to.params.label)
    const name = firstPage(pagesOf(label))
    const isMeant = name === to.name || !!to.query.tab
    next(elsewhere ?? (isMeant ? undefined : { name, params: { label } }))
  })
