import { onScopeDispose } from 'vue'

/** Ctrl or Cmd with z, y and s, wherever on the page the focus is. */
export function useEditorKeys(acts: { undo: () => void; redo: () => void; save: () => void }) {
  function press(event: KeyboardEvent) {
    if (!event.ctrlKey && !event.metaKey) return
    const act = { z: acts.undo, y: acts.redo, s: acts.save }[event.key]
    if (!act) return
    event.preventDefault()
    if (!event.repeat) act()
  }
  addEventListener('keydown', press)
  onScopeDispose(() => removeEventListener('keydown', press))
}
