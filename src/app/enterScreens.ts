import { nextTick } from 'vue'
import { isNavigationFailure, NavigationFailureType, type Router } from 'vue-router'

/** Whoever follows a link of the sidebar by keyboard goes on in its screen, and with Shift+Tab back to the link. */
export function enterScreensByKeyboard(router: Router) {
  router.afterEach(async (_to, _from, failure) => {
    // The link of the screen that is open already leads there too.
    if (failure && !isNavigationFailure(failure, NavigationFailureType.duplicated)) return
    const link = document.activeElement
    if (!(link instanceof HTMLElement) || !link.matches('aside a:focus-visible')) return
    await nextTick()
    const mayTakeFocus = document.activeElement === link || document.activeElement === document.body
    if (mayTakeFocus && link.ariaCurrent === 'page') enter(document.querySelector('main')!, link)
  })
}

/** Only for now can `main` have the focus: a press beside its controls is to change nothing. */
function enter(main: HTMLElement, link: HTMLElement) {
  const stay = new AbortController()
  const leave = () => {
    if (document.activeElement === main) return // only the window was left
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
  main.addEventListener('blur', leave, { signal: stay.signal })
  main.addEventListener('keydown', goBack, { signal: stay.signal })
}
