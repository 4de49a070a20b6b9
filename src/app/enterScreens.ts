import { nextTick } from 'vue'
import { isNavigationFailure, NavigationFailureType, START_LOCATION, type Router } from 'vue-router'

/**
 * Whoever works by keyboard goes on in the screen that has opened, unless it focuses something itself. From a link of
 * the sidebar Shift+Tab leads back there.
 */
export function enterScreensByKeyboard(router: Router) {
  router.afterEach(async (_to, from, failure) => {
    // The link of the screen that is open already leads there too.
    const isOpen = !failure || isNavigationFailure(failure, NavigationFailureType.duplicated)
    if (!isOpen || from === START_LOCATION) return
    await nextTick()
    const focused = document.activeElement as HTMLElement
    const isFollowed = focused.matches('aside [aria-current="page"]:focus-visible')
    if (isFollowed || focused === document.body) enter(document.querySelector('main')!, focused)
  })
}

let stay = new AbortController()

/** `main` can have the focus until the first press in it: a press beside its controls is to change nothing. */
function enter(main: HTMLElement, link: HTMLElement) {
  stay.abort()
  stay = new AbortController()
  const { signal } = stay
  const leave = () => {
    main.removeAttribute('tabindex')
    stay.abort()
  }
  const goBack = (event: KeyboardEvent) => {
    if (event.key !== 'Tab' || !event.shiftKey || event.target !== main) return
    link.focus()
    if (document.activeElement === link) event.preventDefault()
  }
  main.tabIndex = -1
  main.focus({ preventScroll: true })
  main.addEventListener('pointerdown', leave, { signal })
  main.addEventListener('keydown', goBack, { signal })
}
