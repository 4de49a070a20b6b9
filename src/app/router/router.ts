import { createRouter, createWebHashHistory } from 'vue-router'
import { notify } from '@/core/notifications/notificationService'
import { areTextsAwaited, translate } from '@/core/texts/texts'
import {
  agentReadyGuard,
  endLeaving,
  leaveGuard,
  noteStay,
  pinLockGuard,
  regionSetupGuard,
  resolveRouteMetaGuard,
} from './guards'
import { routes } from './routes'
import { resumeTourHook } from '@/core/stores/tourNavigation'

// The address after "#" survives a reload on the desktop and on any web server alike.
export const router = createRouter({ history: createWebHashHistory(), routes })

router.beforeEach(leaveGuard)
router.beforeEach(regionSetupGuard)
router.beforeEach(pinLockGuard)
router.beforeEach(agentReadyGuard)
router.beforeResolve(resolveRouteMetaGuard)
router.afterEach(endLeaving)
router.afterEach(noteStay)
router.afterEach(resumeTourHook)
router.onError((cause, to, from) => {
  endLeaving()
  console.error('[ROUTER] The screen could not be loaded:', cause)
  tellNotLoaded()
  resumeTourHook(to, from)
})
// The code of a part of a screen, such as a tab, could not be loaded.
addEventListener('vite:preloadError', tellNotLoaded)

/** Before there are texts it is the first screen, in whose place the page says so. */
function tellNotLoaded() {
  if (!areTextsAwaited.value) notify({ type: 'error', title: translate('errors.screen_not_loaded') })
}
