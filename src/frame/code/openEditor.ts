import { editor } from 'monaco-editor/editor'
import EditorWorker from 'monaco-editor/editor/editor.worker?worker'
import { EDITOR_SETTINGS, EDITOR_THEME } from './editorLook'
import './editorParts'

// It finds links and words. No language service runs: nobody judges or completes what operators write.
globalThis.MonacoEnvironment = { getWorker: () => new EditorWorker() }
editor.defineTheme('quillet', EDITOR_THEME)

interface EditorOptions {
  text: string
  label: string
  language?: string
  placeholder?: string
  readOnly: boolean
  readOnlyMessage?: string
  onChange(text: string): void
}

export type OpenEditor = ReturnType<typeof openEditor>

/** Import this only on demand, as `CodeEditor` does: the library is larger than the rest of the page. */
export function openEditor(container: HTMLElement, options: EditorOptions) {
  const { text, label, language = 'plaintext', placeholder, readOnly, readOnlyMessage, onChange } = options
  /** The mark that some files begin with, which the editor neither shows nor keeps. */
  let mark = ''
  const withoutMark = (text: string) => {
    mark = text.startsWith('\uFEFF') ? '\uFEFF' : ''
    return text.slice(mark.length)
  }
  const model = editor.createModel(withoutMark(text), language)
  const view = editor.create(container, {
    ...EDITOR_SETTINGS,
    model,
    theme: 'quillet',
    ariaLabel: label,
    placeholder,
    readOnly,
    readOnlyMessage: readOnlyMessage ? { value: readOnlyMessage } : undefined,
  })
  letTabLeave(container)
  const readText = () => mark + model.getValue()

  let isTaking = false
  model.onDidChangeContent(() => {
    if (!isTaking) onChange(readText())
  })

  return {
    /** Takes a text from outside; the operator can still undo it. */
    setText(text: string) {
      if (text === readText()) return
      isTaking = true
      const lineEnd = text.includes('\r\n') ? editor.EndOfLineSequence.CRLF : editor.EndOfLineSequence.LF
      model.pushStackElement()
      model.pushEOL(lineEnd)
      const change = { range: model.getFullModelRange(), text: withoutMark(text) }
      model.pushEditOperations(null, [change], () => null)
      model.pushStackElement()
      isTaking = false
    },
    setLanguage: (language = 'plaintext') => editor.setModelLanguage(model, language),
    setReadOnly: (readOnly: boolean) => view.updateOptions({ readOnly }),
    /** In place of the selection, or at the cursor. */
    insert(text: string) {
      view.trigger('insert', 'type', { text })
      view.focus()
    },
    focus: () => view.focus(),
    close() {
      view.dispose()
      model.dispose()
    },
  }
}

/** The editor writes tabs. After an Escape that had nothing to close, Tab leads on instead, as it does elsewhere. */
function letTabLeave(container: HTMLElement) {
  let mayLeave = false
  const holdBack = (event: KeyboardEvent) => {
    if (event.key === 'Tab' && mayLeave) event.stopPropagation()
    if (event.key !== 'Shift') mayLeave = false
  }
  container.addEventListener('keydown', holdBack, { capture: true })
  container.addEventListener('pointerdown', () => (mayLeave = false), { capture: true })
  container.addEventListener('keydown', event => {
    if (event.key === 'Escape' && !event.defaultPrevented) mayLeave = true
  })
}
