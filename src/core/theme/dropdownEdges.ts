/** Keeps dropdown panels and open date pickers inside the right edge of the window. */

const EDGE_PX = 8
const PANEL = '.origin-top-right.absolute.top-full'
const CALENDAR = '[data-date-picker-calendar]'

const adjusted = new WeakSet<HTMLElement>()

export function fixDropdownEdges() {
  for (const panel of document.querySelectorAll<HTMLElement>(`${PANEL}, ${CALENDAR}`)) {
    const isVisible = panel.getClientRects().length > 0
    if (isVisible === adjusted.has(panel)) continue // measured once for each time that it opens

    if (isVisible) {
      adjusted.add(panel)
      if (panel.getBoundingClientRect().right > innerWidth - EDGE_PX) {
        panel.style.left = 'auto'
        panel.style.right = '0'
      }
    } else {
      adjusted.delete(panel)
      panel.style.left = ''
      panel.style.right = ''
    }
  }
}

export function installDropdownEdgeFixer() {
  // Two frames later the page has the layout that the event produced.
  const schedule = () => requestAnimationFrame(() => requestAnimationFrame(fixDropdownEdges))
  document.addEventListener('click', schedule, true)
  document.addEventListener('focusin', schedule, true)
}
