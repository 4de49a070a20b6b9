import { onScopeDispose } from 'vue'
import { isFieldFocused } from '@/frame/widgets/layers'

/** Hears of files that the operator pastes into `screen`, or anywhere while nothing else has the focus. */
export function usePastedFiles(
  screen: () => HTMLElement | null,
  take: (pasted: { files: File[]; folders: string[] }) => void,
) {
  function paste(event: ClipboardEvent) {
    const isHere = event.target === document.body || screen()?.contains(event.target as Node)
    const pasted = [...(event.clipboardData?.files ?? [])]
    // Spreadsheets put a picture beside the text that they copy.
    const isText = isFieldFocused() && event.clipboardData?.types.includes('text/plain')
    if (!isHere || !pasted.length || isText) return
    event.preventDefault()
    event.stopPropagation() // the code editor would write their names into its text
    take({
      files: pasted.filter(file => !isFolder(file)),
      folders: pasted.filter(isFolder).map(({ name }) => name),
    })
  }
  document.addEventListener('paste', paste, true)
  onScopeDispose(() => document.removeEventListener('paste', paste, true))
}

/** Folders are pasted without their content, as files of no kind. */
const isFolder = ({ name, size, type }: File) => !type && !name.includes('.') && [0, 4096].includes(size)
