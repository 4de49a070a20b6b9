import { createRouter, createWebHashHistory } from 'vue-router'
import { agentReadyGuard, pinLockGuard, regionSetupGuard, resolveRouteMetaGuard } from './guards'
import { routes } from './routes'
import { resumeTourHook } from './tourNavigation'

// The address after "#" survives a reload on the desktop and on any web server alike.
export const router = createRouter({ history: createWebHashHistory(), routes })

router.beforeEach(regionSetupGuard)
router.beforeEach(pinLockGuard)
router.beforeEach(agentReadyGuard)
router.beforeResolve(resolveRouteMetaGuard)
router.afterEach(resumeTourHook)
router.onError((_cause, to, from) => resumeTourHook(to, from)) // a screen that can't be loaded
