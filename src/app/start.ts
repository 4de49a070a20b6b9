/*
 * Puts the app together and mounts it. The synchronous part installs the bridge, plugins, mixin
 * and page-wide helpers in a fixed order: Pinia comes before the router and before any store is
 * used. Work that needs the host, the settings or the agents is started without waiting for it, so
 * the app can mount while it still runs. What the host is asked early is kept as promises, which
 * later steps await.
 */
import '@/bridge/page'
import '@/frame/theme.css'
import { createPinia } from 'pinia'
import { createApp, watch } from 'vue'
import { version } from '../../package.json'
import { installWebFallbacks } from '@/bridge/webFallbacks'
import { builtInTours } from './builtInTours'
import { enterScreensByKeyboard } from './enterScreens'
import { tourService, tourServiceKey } from '@/frame/tours/TourService'
import App from './App.vue'
import { isBrowserMode } from '@/bridge/browserMode'
import { formatBytes } from '@/core/values/bytes'
import { linkManagerStore } from '@/core/connections/registry'
import { savedAgentsUnreadable } from '@/core/connections/savedConnections'
import { followSavedList, startAgents } from '@/core/connections/startAgents'
import { startUpkeep } from '@/core/connections/upkeep'
import { wsBus } from '@/core/connections/wsBus'
import { exceptionHandler } from './ExceptionHandler'
import { globalMixin } from './globalMixin'
import { notificationService, notify } from '@/core/notifications/notificationService'
import { notifyPlugin } from '@/core/notifications/notifyPlugin'
import { helpNumberFields } from './helpNumberFields'
import { ignoreStrayDrops } from './ignoreStrayDrops'
import { leaveRemovedAgent } from './leaveRemovedAgent'
import { returnFocusAfterWork } from './returnFocus'
import { router } from './router/router'
import { useFeatureFlagsStore } from '@/core/stores/featureFlags'
import { useManagerStore } from '@/core/stores/manager'
import { usePinAuthStore } from '@/core/stores/pinAuth'
import { useSettingsStore } from '@/core/stores/settings'
import { shareLock } from '@/core/stores/sharedLock'
import { areTextsAwaited, textsPlugin, translate } from '@/core/texts/texts'
import { installDropdownEdgeFixer } from '@/core/theme/dropdownEdges'
import { forceDarkTheme, startThemeWatcher } from '@/core/theme/themeWatcher'

declare global {
  var applicationVersion: string
  /** Set once the host has answered; absent in browser mode. */
  var desktopPlatform: string | undefined
  var desktopVersion: string | undefined
}

const RECONNECT_DELAY_MS = 5_000

globalThis.applicationVersion = version

// Not awaited, so code that runs early can still find `desktopPlatform` and `desktopVersion`
// undefined on the desktop.
if (isBrowserMode()) installWebFallbacks()
else void rememberHost()

const app = createApp(App)
exceptionHandler.initialize(notificationService)
exceptionHandler.setupVueErrorHandler(app)
// The router navigates as soon as it is installed; its guards read the stores.
app.use(createPinia()).use(router).use(notifyPlugin).use(textsPlugin)
for (const tour of Object.values(builtInTours)) tourService.registerTour(tour)
app.provide(tourServiceKey, tourService)
app.mixin(globalMixin)
Object.assign(app.config.globalProperties, {
  // Missing or empty text gives an empty string, and the rest keeps its case: "backup NOW" becomes
  // "Backup NOW".
  $capitalizeFirst: (text?: string) => (text ? text[0]!.toUpperCase() + text.slice(1) : ''),
  $formatBytes: formatBytes,
})
app.provide('wsBus', wsBus)

wsBus.on('connected', agent => console.log('[WS] Connected', `[${agent}]`))
// Whatever ended the connection, `reconnect` is emitted for the same agent 5 seconds later.
// Nothing is connected here; that is up to whoever listens for the event.
wsBus.on('disconnected', agent => {
  console.log('[WS] Disconnected', `[${agent}]`)
  setTimeout(() => wsBus.emit('reconnect', agent), RECONNECT_DELAY_MS)
})

/**
 * Stores can be used outside a component from here on, because installing Pinia above has made it
 * the active one.
 */
const manager = useManagerStore()
const settings = useSettingsStore()
linkManagerStore(manager)
startUpkeep()
/**
 * Asked once and shared: `startOwnAgents`, `followSavedList` and `initializeStores` all take this
 * one promise. Without a `desktopAPI` it is undefined, which can be awaited just the same.
 */
const viewedAgent = globalThis.desktopAPI?.findViewedAgent()
const leftEdits = globalThis.desktopAPI?.findLeftEdits()
void startOwnAgents()
followSavedList(viewedAgent, leaveRemovedAgent)
// Agents that could not be read come as soon as any screen has read them.
watch(savedAgentsUnreadable, isUnreadable => isUnreadable || void startOwnAgents())

// Runs when the value changes to false, not for the value it has now. The message needs translated
// texts, so it is held back until they have arrived.
watch(areTextsAwaited, isAwaited => isAwaited || void tellLeftEdits())

installDropdownEdgeFixer()
returnFocusAfterWork()
enterScreensByKeyboard(router)
ignoreStrayDrops()
helpNumberFields()
forceDarkTheme()
// Doesn't wait for `initializeStores`: the router's guards load the settings themselves when they
// come first.
app.mount('#app')
void initializeStores()

async function startOwnAgents() {
  await startAgents(await viewedAgent)
}

/** Names what other programs have written in earlier runs and no server has. */
async function tellLeftEdits() {
  // Without a host there is no list, and an empty one leads to no notification.
  const paths = (await leftEdits) ?? []
  const text = translate('files.left_edits.text', { paths: paths.join('\n') })
  if (paths.length) notify({ type: 'warning', title: translate('files.left_edits.title'), text, duration: 0 })
}

async function rememberHost() {
  // Relies on `desktopAPI` being there, so it may be called only outside browser mode.
  const info = await desktopAPI!.info()
  globalThis.desktopPlatform = info.platform
  globalThis.desktopVersion = info.version
}

async function initializeStores() {
  // Has to finish first, since the content source below is read from the loaded settings.
  await settings.initialize()
  startThemeWatcher(router)

  const featureFlags = useFeatureFlagsStore()
  featureFlags.initialize()
  if (featureFlags.isEnabled('application_startup_debug_mode')) {
    manager.setDebugModeStatus(true)
    globalThis.desktopAPI?.enableDevFunctions()
  }

  const source = settings.settings.advanced.contentSource
  try {
    await exfunctions.setContentSource(source)
    console.log('[Settings] Content source initialized to:', source)
  } catch (cause) {
    // A failure is only logged, so that the lock is still shared afterwards.
    console.warn('[Settings] Failed to sync content source with main process:', cause)
  }
  // The second argument is true in browser mode, or when the host names a viewed agent for this
  // window; if `findViewedAgent` yields nothing on the desktop, it is false.
  await shareLock(usePinAuthStore(), isBrowserMode() || !!(await viewedAgent))
}

declare module 'vue' {
  interface ComponentCustomProperties {
    $capitalizeFirst(text?: string): string
    $formatBytes: typeof formatBytes
  }
}
