import { computed, reactive, ref, toValue, type MaybeRefOrGetter } from 'vue'

/**
 * Cuts a list into pages. A list that has become shorter shows its last one.
 *
 *     const pages = usePages(() => events.value, 10)
 *     <DataTable :rows="pages.rows" … />
 *     <Pager v-bind="pages.pager">{{ pages.start }} to {{ pages.end }} of {{ pages.total }}</Pager>
 */
export function usePages<Row>(list: () => readonly Row[] | undefined, perPage: MaybeRefOrGetter<number>) {
  const wanted = ref(1)
  const total = computed(() => list()?.length ?? 0)
  const count = computed(() => Math.max(1, Math.ceil(total.value / toValue(perPage))))
  const current = computed(() => Math.min(wanted.value, count.value))
  const before = computed(() => (current.value - 1) * toValue(perPage))
  const end = computed(() => Math.min(before.value + toValue(perPage), total.value))

  return reactive({
    rows: computed(() => list()?.slice(before.value, end.value) ?? []),
    /** Counts from 1. */
    current,
    count,
    total,
    /** The places of the first and the last row in the list, from 1; 0 in an empty one. */
    start: computed(() => (total.value ? before.value + 1 : 0)),
    end,
    open: (page: number) => void (wanted.value = page),
    /** What `Pager` needs. */
    pager: computed(() => ({
      hasPrevious: current.value > 1,
      hasNext: current.value < count.value,
      onPrevious: () => void (wanted.value = current.value - 1),
      onNext: () => void (wanted.value = current.value + 1),
    })),
  })
}
