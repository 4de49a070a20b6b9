import { ref, shallowRef, watch } from 'vue'
import { useLatest } from '@/core/asking/useLatest'
import { useBackgroundReader, type ReadInBackground } from './useBackgroundReader'

/** What a reader makes of a viewed file, also after the file was read anew; or why it can't be read. */
export function useReadContents<Content>(
  contents: () => string,
  read: (readInBackground: ReadInBackground, text: string) => Promise<Content>,
) {
  const result = shallowRef<Content>()
  const fault = ref('')
  const ask = useLatest()
  const readInBackground = useBackgroundReader()

  watch(
    contents,
    async text => {
      const isLatest = ask()
      try {
        const found = await read(readInBackground, text)
        if (!isLatest()) return
        result.value = found
        fault.value = ''
      } catch (cause) {
        if (isLatest()) fault.value = (cause as Error).message
      }
    },
    { immediate: true },
  )

  return { result, fault }
}
