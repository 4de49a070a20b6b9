import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { isSameText } from '../file/fileText'
import { EconomyFile, type Edit, type EconomyKind, type Entry } from './economyFile'

const PREPARED_AT_ONCE = 100

/**
 * The entries of a file's text, and changes to them that `update` hands on as the new text. Whoever holds the text may
 * give another one at any time.
 */
export function useEconomyFile<Item extends { name: string }>(
  kind: EconomyKind<Item>,
  fileName: string,
  contents: () => string,
  update: (text: string) => void,
) {
  const entries = shallowRef<readonly Entry<Item>[]>([])
  const parseError = ref('')
  let file: EconomyFile<Item> | undefined
  /** What `file` says. */
  let fileText: string | undefined

  function read(text: string) {
    try {
      if (fileText === undefined || !isSameText(text, fileText)) {
        file = new EconomyFile(kind, text, file)
        fileText = text
        entries.value = file.entries
        prepareWhenIdle()
      }
      parseError.value = ''
    } catch (cause) {
      parseError.value = (cause as Error).message
    }
  }
  // So that the first change of a large file is as quick as the others.
  let idle = 0
  function prepareWhenIdle() {
    cancelIdleCallback(idle)
    idle = requestIdleCallback(() => file?.prepare(PREPARED_AT_ONCE) && prepareWhenIdle())
  }
  onScopeDispose(() => cancelIdleCallback(idle))

  watch(contents, read, { immediate: true })

  function edit(change: Edit<Item>) {
    try {
      fileText = file!.edit(change)
    } catch (cause) {
      console.error(`Failed to serialize ${fileName}`, cause)
      return
    }
    entries.value = file!.entries
    update(fileText)
  }

  return {
    entries,
    parseError,
    /** Gives entries new values. */
    change: (items: Iterable<readonly [id: number, item: Item]>) => edit({ change: new Map(items) }),
    add: (item: Item) => edit({ add: [item] }),
    remove: (ids: Iterable<number>) => edit({ remove: new Set(ids) }),
  }
}
