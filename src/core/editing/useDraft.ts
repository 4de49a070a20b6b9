import { computed, ref, shallowRef, type Ref } from 'vue'
import type { TextKey } from '../texts/keys'
import { plainCopy } from '../values/exactNumbers'
import { differingPaths, mergeEdits, type Sides } from './differences'
import { useFormGuard } from './leaveGuard'

/**
 * A form's values: `saved` as the agent holds them, `draft` as the fields edit them. Whoever leaves while they differ
 * is asked first.
 *
 *   const { draft, isUnsaved, isChanged, load } = useDraft<Settings>()
 */
export function useDraft<Values extends object>({
  question,
  merge = mergeEdits,
  isBusy = () => false,
}: {
  question?: TextKey
  /** Puts edits on top of what the agent holds now. */
  merge?: (sides: Sides<Values>) => Values
  /** While the form itself works, nobody is asked: its save, or the end of what it edits, is under way. */
  isBusy?: () => boolean
} = {}) {
  const saved = shallowRef<Values>()
  const draft = ref() as Ref<Values | undefined>

  const changes = computed(() => (saved.value && draft.value ? differingPaths(saved.value, draft.value) : []))
  const isUnsaved = computed(() => changes.value.length > 0)
  useFormGuard(isUnsaved, isBusy, question)

  function load(values: Values) {
    saved.value = plainCopy(values)
    draft.value = plainCopy(values)
  }

  return {
    saved,
    draft,
    /** The dotted paths that differ. */
    changes,
    isUnsaved,
    /** Whether the member at this dotted path was edited, or something in it. */
    isChanged: (path: string) => changes.value.some(change => `${change}.`.startsWith(`${path}.`)),
    /** Takes over what the agent holds, in place of all edits. */
    load,
    /** Takes over what the agent holds, beneath the edits. */
    refresh(values: Values) {
      const edits = saved.value && draft.value && { base: saved.value, mine: draft.value }
      const edited = edits ? merge({ ...edits, theirs: values }) : values
      load(values)
      draft.value = plainCopy(edited)
    },
  }
}
