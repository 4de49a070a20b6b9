import { onBeforeUnmount, watch, type Ref } from 'vue'

interface Layer {
  box: HTMLElement
  level: number
  keepsFocus: boolean
  onEscape?: () => void
  onPressOutside?: (press: PointerEvent) => void
}

/** Everything that lies above the page, lowest first. Only the last one answers Escape and a press beside it. */
const layers: Layer[] = []

/** When a dialog has last opened or closed, or a menu closed by a press in it. */
let changedAt = 0
/** The second click of a double one comes sooner, and isn't meant for what the first has brought under the pointer. */
const SETTLING_MS = 600
const isSettling = ({ timeStamp }: Event) => timeStamp - changedAt < SETTLING_MS
/** When the button last went down for a first click. */
let firstDownAt = 0
/** Whether the last press was in the topmost layer. */
let isPressed = false

const FIELDS = 'input:enabled:not([type="hidden"]), select:enabled, textarea:enabled'
/** The code editor's is a plain element with a role. */
const TYPED_INTO =
  'textarea, select, input:not([type="checkbox"], [type="radio"], [type="range"]), [role="textbox"]'
const STOPS = `a[href], button:enabled, ${FIELDS}, [tabindex]:not([tabindex="-1"])`

/** What the Tab key stops at. */
export const stopsIn = (box: Element, selector = STOPS) =>
  [...box.querySelectorAll<HTMLElement>(selector)].filter(stop =>
    stop.checkVisibility({ visibilityProperty: true }),
  )

/** For what takes the place of the part that had the focus: its first field gets it, else its first button, if any. */
export function focusFirst(box: HTMLElement): boolean {
  const start = stopsIn(box, FIELDS)[0] ?? stopsIn(box, STOPS)[0]
  start?.focus({ preventScroll: true })
  return !!start
}

function answerKey(event: KeyboardEvent) {
  if (event.defaultPrevented || event.isComposing) return
  if (event.key === 'Escape') layers.at(-1)?.onEscape?.()
  if (event.key === 'Tab') keepFocusInside(event)
}

/** Tab goes round inside the topmost dialog. */
function keepFocusInside(event: KeyboardEvent) {
  const box = layers.findLast(layer => layer.keepsFocus)?.box
  if (!box) return
  const stops = stopsIn(box, STOPS)
  const [from, to] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]]
  const active = document.activeElement
  if (active !== from && active !== box && box.contains(active)) return
  event.preventDefault()
  to?.focus()
}

/** What lies above every layer, such as toasts and the lock, is not beside it. */
const isAboveLayers = (event: Event) =>
  event.composedPath().some(node => node instanceof Element && node.matches('.above-layers'))

// Judged when the button goes down and by the event's own path: by the time of the click the pressed
// element may have left the page, or the pointer may have been dragged out of a text field.
function answerPress(event: PointerEvent) {
  const top = layers.at(-1)
  isPressed = !!top && event.composedPath().includes(top.box)
  if (!top || isPressed || isAboveLayers(event)) return
  // Dialogs end above the consoles, and stay while somebody goes on there.
  const isOnBackdrop = event.target instanceof Element && event.target.matches('.backdrop')
  if (!top.keepsFocus || (isOnBackdrop && !isSettling(event))) top.onPressOutside?.(event)
}

/** The focus stays where it is, too. A click that follows no other one is answered at once, and so is every key. */
function dropSecondClick(event: MouseEvent) {
  if (event.type === 'mousedown' && event.detail < 2) firstDownAt = event.timeStamp
  if (event.detail < 2 || firstDownAt > changedAt || !isSettling(event) || isAboveLayers(event)) return
  event.preventDefault()
  event.stopPropagation()
}

function add(layer: Layer) {
  if (layer.keepsFocus) changedAt = performance.now()
  if (!layers.length) {
    document.addEventListener('keydown', answerKey)
    document.addEventListener('pointerdown', answerPress, true)
    for (const event of ['mousedown', 'click', 'dblclick'] as const)
      document.addEventListener(event, dropSecondClick, true)
  }
  layers.splice(layers.findLastIndex(other => other.level <= layer.level) + 1, 0, layer)
}

function remove(layer: Layer) {
  layers.splice(layers.indexOf(layer), 1)
  if (layer.keepsFocus || isPressed) changedAt = performance.now()
  if (layers.length) return
  document.removeEventListener('keydown', answerKey)
  document.removeEventListener('pointerdown', answerPress, true)
  // The clicks go on being heard: a double one may have closed the last dialog.
}

/** Whether somebody may be typing, and would answer unread what takes the focus. */
export function isFieldFocused() {
  const focused = document.activeElement
  return focused instanceof HTMLElement && (focused.isContentEditable || focused.matches(TYPED_INTO))
}

/** Whether a dialog that nobody has asked for may open: not over another layer, nor while somebody may be typing. */
export const canPopUp = () => layers.length === 0 && !isFieldFocused()

interface LayerOptions {
  /** The stacking order: 50 for dialogs, 60 for confirmations. Without one it lies on what is open already. */
  level?: number
  /** Dialogs take the focus, keep it, and give it back when they close. */
  keepsFocus?: boolean
  onEscape?: () => void
  onPressOutside?: (press: PointerEvent) => void
}

/** Puts `box` on the stack of layers for as long as `isOpen` holds. */
export function useLayer(
  box: Readonly<Ref<HTMLElement | null>>,
  isOpen: () => boolean,
  { level, keepsFocus = false, ...answers }: LayerOptions,
) {
  let close: (() => void) | undefined

  function open(element: HTMLElement) {
    const before = document.activeElement
    const layer = { box: element, level: level ?? layers.at(-1)?.level ?? 0, keepsFocus, ...answers }
    add(layer)
    // Two dialogs of one level lie in the order of their opening, wherever their screens placed them.
    const backdrop = element.closest<HTMLElement>('.backdrop')
    const sameLevel = layers.filter(other => other.level === layer.level).length - 1
    if (backdrop) backdrop.style.zIndex = `${layer.level + sameLevel}`
    if (keepsFocus && !element.contains(before)) {
      const wanted = stopsIn(element, '[autofocus]')[0]
      const isRisky = wanted instanceof HTMLButtonElement && isFieldFocused()
      const start = isRisky ? element : (wanted ?? stopsIn(element, FIELDS)[0] ?? element)
      start.focus({ preventScroll: true })
    }
    close = () => {
      close = undefined
      remove(layer)
      const hadFocus = element.contains(document.activeElement) || document.activeElement === document.body
      if (keepsFocus && hadFocus && before instanceof HTMLElement) before.focus({ preventScroll: true })
    }
  }

  watch(
    () => (isOpen() ? box.value : null),
    element => {
      close?.()
      if (element) open(element)
    },
    { flush: 'post', immediate: true },
  )
  onBeforeUnmount(() => close?.())
}
