import { computed, onScopeDispose, ref, watch } from 'vue'

const STORED = 'sidebar-expanded'
const RESIZE_REST_MS = 100
/** In windows of at least this width the sidebar starts with labels; in narrower ones, with icons only. */
const WIDE_FROM_PX = 1280

/**
 * The sidebar's three forms: a drawer on narrow windows; icons or labels on middling ones, as the operator has it;
 * labels on wide ones.
 */
export function useSidebarForm() {
  const windowWidth = ref(innerWidth)
  const chosen = ref(localStorage.getItem(STORED))
  const isExpanded = computed({
    get: () => (chosen.value === null ? windowWidth.value >= WIDE_FROM_PX : chosen.value === 'true'),
    set(isOn) {
      chosen.value = String(isOn)
      localStorage.setItem(STORED, chosen.value)
    },
  })

  const isDrawer = computed(() => windowWidth.value < 1024)
  const canBeNarrow = computed(() => !isDrawer.value && windowWidth.value < 1536)
  const isWide = computed(() => !canBeNarrow.value || isExpanded.value)

  let rest: ReturnType<typeof setTimeout> | undefined
  function measure() {
    clearTimeout(rest)
    rest = setTimeout(() => (windowWidth.value = innerWidth), RESIZE_REST_MS)
  }
  addEventListener('resize', measure)
  onScopeDispose(() => {
    removeEventListener('resize', measure)
    clearTimeout(rest)
  })

  watch(isExpanded, () => document.body.classList.toggle('sidebar-expanded', isExpanded.value), {
    immediate: true,
  })

  return { windowWidth, isExpanded, isDrawer, canBeNarrow, isWide }
}
