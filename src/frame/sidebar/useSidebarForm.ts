import { computed, onScopeDispose, ref, watch } from 'vue'

const STORED = 'sidebar-expanded'
const RESIZE_REST_MS = 100

/**
 * The sidebar's three forms: a drawer on narrow windows; icons only on middling ones, unless the operator widened it;
 * labels on wide ones.
 */
export function useSidebarForm() {
  const windowWidth = ref(innerWidth)
  const isExpanded = ref(localStorage.getItem(STORED) === 'true')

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

  watch(isExpanded, () => localStorage.setItem(STORED, String(isExpanded.value)))
  watch(isExpanded, () => document.body.classList.toggle('sidebar-expanded', isExpanded.value), {
    immediate: true,
  })

  return { windowWidth, isExpanded, isDrawer, canBeNarrow, isWide }
}
