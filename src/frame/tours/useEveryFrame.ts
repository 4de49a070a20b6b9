import { onScopeDispose } from 'vue'

/** Runs `task` before every drawing of the window, for what must keep up with elements that move. */
export function useEveryFrame(task: () => void) {
  let frame = requestAnimationFrame(function next() {
    task()
    frame = requestAnimationFrame(next)
  })
  onScopeDispose(() => cancelAnimationFrame(frame))
}
