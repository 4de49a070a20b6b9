/*
 * Holds the interface's texts in memory and finds them by dotted key. Choosing a language loads
 * its catalogue first and only then switches `currentLanguage`, so the switch doesn't leave
 * screens without texts. The state belongs to the module: whoever gets the functions through
 * `useI18n`, the global properties or injection shares one language. Lookups read reactive state,
 * so a template that translates renders again when a catalogue arrives or the language changes. At
 * start English is loaded before the stored choice, because it fills the gaps of the others.
 */
import { computed, readonly, ref, shallowReactive, type App, type InjectionKey } from 'vue'
import type { TextKey, TextListKey } from './keys'

interface Catalogue {
  [name: string]: string | string[] | Catalogue
}
type Found = string | string[] | Catalogue
type Parameters = Record<string, unknown>

interface Language {
  code: string
  name: string
  nativeName: string
}

export const availableLanguages: readonly Language[] = [
  { code: 'en', name: 'English', nativeName: 'English' },
  { code: 'de', name: 'German', nativeName: 'Deutsch' },
  { code: 'ru', name: 'Russian', nativeName: 'Русский' },
  { code: 'fr', name: 'French', nativeName: 'Français' },
  { code: 'zh', name: 'Chinese', nativeName: '中文' },
  { code: 'pt-pt', name: 'Portuguese', nativeName: 'Português' },
  { code: 'pt-br', name: 'Portuguese (Brasil)', nativeName: 'Português (Brasil)' },
  { code: 'es', name: 'Spanish', nativeName: 'Español' },
]

const STORED_LANGUAGE = 'app-language'

/**
 * Each matching file becomes a function that loads it on demand. The keys are the relative paths
 * exactly as written here, and `loadTranslations` builds the same string, so a new language needs
 * its code in this pattern as well as in `availableLanguages`.
 */
const loaders = import.meta.glob<Catalogue>('../../languages/{en,de,ru,fr,zh,pt-pt,pt-br,es}.json', {
  import: 'default',
})
/**
 * Only adding or replacing a whole catalogue is tracked; a change to a text inside one would
 * update no screen.
 */
const catalogues = shallowReactive<Record<string, Catalogue>>({})

export const currentLanguage = ref('en')
/** Until the texts of the operator's language are there, or can't be had, screens would show keys. */
export const areTextsAwaited = ref(true)
let latestChange = 0

const isKnown = (code: string | null): code is string =>
  availableLanguages.some(language => language.code === code)

/** Loads the catalogue of a language; a code without one gets the English texts. */
export async function loadTranslations(code = 'en') {
  const load = loaders[`../../languages/${code}.json`] ?? loaders['../../languages/en.json']!
  catalogues[code] = await load()
}

export async function setLanguage(code: string) {
  if (!isKnown(code)) {
    console.warn(`Language ${code} not available`)
    return
  }
  // The turn is taken before the wait. If German takes turn 1 and French turn 2, and German
  // arrives last, 1 is no longer the latest and French stays. A failed load throws here, before
  // the language or the stored choice changes.
  const turn = ++latestChange
  await loadTranslations(code)
  if (turn !== latestChange) return // another language was chosen meanwhile

  currentLanguage.value = code
  localStorage.setItem(STORED_LANGUAGE, code)
  document.documentElement.lang = code
}

/** Loads English, which answers for every text that a translation lacks, then the stored choice. */
export async function initializeLanguage() {
  await loadTranslations('en')
  const stored = localStorage.getItem(STORED_LANGUAGE)
  await setLanguage(isKnown(stored) ? stored : 'en')
}

function find(code: string, key: string): Found | undefined {
  let value: Found | undefined = catalogues[code]
  for (const name of key.split('.')) {
    if (!value || typeof value !== 'object' || Array.isArray(value)) return undefined
    // Own names only, so that a key ending in `constructor` doesn't find what every object
    // inherits.
    value = Object.hasOwn(value, name) ? value[name] : undefined
  }
  return value
}

/** The text of a key in the current language, else in English, else the key itself. */
export function translate(key: TextListKey): string[]
export function translate(key: TextKey, parameters?: Parameters): string
export function translate(key: string, parameters: Parameters = {}): Found {
  let found = find(currentLanguage.value, key)
  // Only an absent text falls back to English; an empty one in a translation counts as found.
  if (found === undefined && currentLanguage.value !== 'en') found = find('en', key)
  if (found === undefined) {
    // Before English has arrived no text is missing yet.
    if ('en' in catalogues) console.warn(`Translation key "${key}" not found`)
    return key
  }
  if (typeof found !== 'string' || Object.keys(parameters).length === 0) return found

  // `{count} servers` with a count of 3 gives `3 servers`. A placeholder without a value stays
  // visible. Values come from a function because `$&` and the like would have a special meaning in
  // a replacement string.
  return found.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(parameters, name) && parameters[name] !== undefined
      ? String(parameters[name])
      : placeholder,
  )
}

function translatePlural(key: string, count: number, parameters: Parameters = {}) {
  // Only exactly 1 takes the singular, so 0 takes the plural. A `count` among the parameters
  // replaces the number shown, but not the form chosen.
  return translate(`${key}.${count === 1 ? 'singular' : 'plural'}` as TextKey, { count, ...parameters })
}

const getAvailableLanguages = () =>
  availableLanguages.map(language => ({ ...language, isLoaded: language.code in catalogues }))

const getCurrentLanguage = () =>
  availableLanguages.find(language => language.code === currentLanguage.value) ?? availableLanguages[0]!

/**
 * Looks in the current language alone, so it can be false for a key that `translate` answers in
 * English.
 */
const hasTranslation = (key: string) => find(currentLanguage.value, key) !== undefined

const currentTranslations = computed(() => catalogues[currentLanguage.value] ?? {})

export function useI18n() {
  return {
    currentLanguage: readonly(currentLanguage),
    currentTranslations,
    t: translate,
    tp: translatePlural,
    translate,
    setLanguage,
    initializeLanguage,
    loadTranslations,
    hasTranslation,
    getAvailableLanguages,
    getCurrentLanguage,
  }
}

const provided = { t: translate, tp: translatePlural, setLanguage, getCurrentLanguage, getAvailableLanguages }
const i18nKey = 'i18n' as unknown as InjectionKey<typeof provided>

export const textsPlugin = {
  install(app: App) {
    // Installation doesn't wait for the texts. The flag falls after a failure too, or screens that
    // wait for it would wait forever.
    void initializeLanguage().finally(() => (areTextsAwaited.value = false))
    Object.assign(app.config.globalProperties, {
      $t: translate,
      $tp: translatePlural,
      $setLanguage: setLanguage,
      $getCurrentLanguage: getCurrentLanguage,
      $getAvailableLanguages: getAvailableLanguages,
    })
    app.provide(i18nKey, provided)
  },
}

declare module 'vue' {
  interface ComponentCustomProperties {
    $t: typeof translate
    $tp: typeof translatePlural
    $setLanguage: typeof setLanguage
    $getCurrentLanguage: typeof getCurrentLanguage
    $getAvailableLanguages: typeof getAvailableLanguages
  }
}
