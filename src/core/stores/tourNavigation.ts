import { isNavigationFailure, NavigationFailureType, type RouteLocationNormalized } from 'vue-router'
import { useTourStore } from './tour'

type Route = RouteLocationNormalized

const TOUR_RESUME_MS = 500
let tourResume: ReturnType<typeof setTimeout> | undefined

/** A running tour hides until the other screen is open. False when it lets nobody leave. */
export function pauseTour(to: Route, from: Route): boolean {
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
