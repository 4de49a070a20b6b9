import {
  isNavigationFailure,
  NavigationFailureType,
  type NavigationGuardReturn,
  type RouteLocationNormalized,
} from 'vue-router'
import { isBrowserMode } from '../browserMode'
import { connectAgent, waitUntilReady } from '../connections/openConnection'
import { checkAgentAvailability } from '../connections/probes'
import { getConnection } from '../connections/registry'
import { useFeatureFlagsStore } from '../stores/featureFlags'
import { useManagerStore } from '../stores/manager'
import { usePinAuthStore } from '../stores/pinAuth'
import { useSettingsStore } from '../stores/settings'
import { useTourStore } from '../stores/tour'
import type { RouteGuard } from './routes'

type Route = RouteLocationNormalized

const PIN_TEST_MS = 100
const TOUR_RESUME_MS = 500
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
  if (!featureFlags.isLoaded) await featureFlags.initialize()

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
  pinAuth.requestPinPrompt('startup')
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

let tourResume: ReturnType<typeof setTimeout> | undefined

/** A running tour hides until the other screen is open. False when it lets nobody leave. */
function pauseTour(to: Route, from: Route): boolean {
  const tour = useTourStore()
  if (!tour.isActive || to.name === from.name) return true
  if (tour.currentTour?.allowNavigation === false) {
    console.log('[ROUTER] Tour prevents navigation')
    return false
  }
  clearTimeout(tourResume)
  if (tour.currentTour?.pauseOnNavigation !== false) {
    console.log('[ROUTER] Pausing tour due to navigation')
    tour.pauseTour()
  }
  return true
}

/** After every navigation, also one that led nowhere. One that a newer navigation replaced leaves the tour to that. */
export function resumeTourHook(_to: Route, _from: Route, failure?: unknown) {
  const tour = useTourStore()
  if (!tour.isActive || !tour.isPaused) return
  if (isNavigationFailure(failure, NavigationFailureType.cancelled)) return
  console.log('[ROUTER] Resuming tour after navigation')
  clearTimeout(tourResume)
  tourResume = setTimeout(tour.resumeTour, TOUR_RESUME_MS)
}

/** A route that names an agent opens once the agent is signed in; else the agent list does. */
export async function agentReadyGuard(to: Route, from: Route): Promise<NavigationGuardReturn> {
  if (!pauseTour(to, from)) return false

  const agent = to.params.label
  if (typeof agent !== 'string' || !agent || to.name === 'agent_update') return

  void useManagerStore().setAgent(agent)
  console.log(`[ROUTER] Waiting for agent "${agent}" to become ready...`)
  if (isBrowserMode() && !(await openInBrowserMode(agent))) return HOME
  try {
    await waitUntilReady(agent)
    console.log(`[ROUTER] "${agent}" ready.`)
  } catch (cause) {
    console.warn(`[ROUTER] Agent "${agent}" failed to become ready:`, (cause as Error).message)
    return HOME
  }
}

/** Without a host only one agent is connected at a time: the one whose screen is opened. */
async function openInBrowserMode(agent: string) {
  const connection = getConnection(agent)
  if (connection?.isConnected || connection?.isConnecting) return true
  if (connection?.availability !== 'available' && !(await checkAgentAvailability(agent))) return false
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
  void useManagerStore().setAgent(agent)
  next()
}
