import { onBeforeUnmount, watch, type Ref } from 'vue'
import { placeBeside, type Side } from './placement'

type Wish = () => { side: Side; gap: number; align: 'start' | 'center' }

/**
 * Keeps a `fixed` element beside its anchor while it is drawn. It stays in its place of the document, so it
 * lies in the layer of its anchor, and no scrolling box cuts it off.
 */
export function useFloating(
  anchor: Readonly<Ref<HTMLElement | null>>,
  floating: Readonly<Ref<HTMLElement | null>>,
  wish: Wish,
) {
  function place() {
    const element = floating.value
    if (!element || !anchor.value) return
    // An ancestor that is moved by a transform is what `fixed` counts from, so the origin is measured.
    element.style.left = element.style.top = '0'
    const origin = element.getBoundingClientRect()
    const size = { width: element.offsetWidth, height: element.offsetHeight }
    const room = { width: innerWidth, height: innerHeight }
    const { left, top } = placeBeside(anchor.value.getBoundingClientRect(), size, room, wish())
    element.style.left = `${left - origin.left}px`
    element.style.top = `${top - origin.top}px`
  }

  const sizes = new ResizeObserver(place)
  function stop() {
    sizes.disconnect()
    removeEventListener('resize', place)
    removeEventListener('scroll', place, true)
  }

  watch(
    floating,
    element => {
      stop()
      if (!element) return
      place()
      sizes.observe(element)
      addEventListener('resize', place)
      addEventListener('scroll', place, true)
    },
    { flush: 'post' },
  )
  onBeforeUnmount(stop)
}
