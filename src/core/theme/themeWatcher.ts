import { watch } from 'vue'
import type { Router } from 'vue-router'
import { useSettingsStore } from '../stores/settings'

const root = document.documentElement
const setDark = () => root.classList.contains('dark') || root.classList.add('dark')

/** The page is always dark, whatever removes the class. */
export function forceDarkTheme() {
  try {
    localStorage.setItem('color-scheme', 'dark')
  } catch {
    // a page without storage is dark all the same
  }
  root.style.colorScheme = 'dark'
  setDark()
  new MutationObserver(setDark).observe(root, { attributeFilter: ['class'] })
}

/** The chosen theme is kept and logged for a lighter future; every theme shows the dark colours. */
export function startThemeWatcher(router: Router) {
  const settings = useSettingsStore()
  const apply = () => {
    setDark()
    console.log('[Theme] Stored:', settings.currentTheme)
  }

  watch(
    () => settings.isLoaded && settings.currentTheme,
    theme => theme && apply(),
    { immediate: true },
  )
  matchMedia('(prefers-color-scheme: dark)').addEventListener('change', () => {
    if (settings.currentTheme === 'auto') apply()
  })
  router.afterEach(to => console.log('[Theme] Route changed to:', to.path, '| Theme:', settings.currentTheme))
}
