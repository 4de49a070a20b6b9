import { onScopeDispose } from 'vue'

/** Ctrl or Cmd with z, y and s, wherever on the page the focus is, while there is something to edit. */
export function useEditorKeys(
  isReady: () => boolean,
  acts: { undo: () => void; redo: () => void; save: () => void },
) {
  function press(event: KeyboardEvent) {
    if (!isReady() || (!event.ctrlKey && !event.metaKey)) return
    const act = { z: acts.undo, y: acts.redo, s: acts.save }[event.key]
    if (!act) return
    event.preventDefault()
    if (!event.repeat) act()
  }
  addEventListener('keydown', press)
  onScopeDispose(() => removeEventListener('keydown', press))
}
