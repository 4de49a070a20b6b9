/*
 * Keeps the order, widths, visibility and acknowledged alerts of one agent's overview in reactive
 * state, each backed by its own stored entry. Stored values are read once at setup, and the order
 * is matched against the widgets that exist now. What is drawn follows from that state: hidden and
 * unavailable widgets are filtered out first, then widths are worked out for the rest. Changes are
 * written at once, except moves, which wait for `saveOrder`.
 */
import { computed, ref, shallowRef } from 'vue'
import { storedJson } from '@/core/values/storedJson'
import { limitSize, moveWidget, orderWidgets, widgetSizes } from './arrangement'
import { availableComponents, type DashboardWidget } from './hostWidgets'

export type AlertId = 'isp' | 'powerMode'

/** How the operator has arranged the overview of one agent's host. It is stored as it changes. */
export function useDashboardLayout(agent: string, canBeRendered: (widget: DashboardWidget) => boolean) {
  // The agent is part of the key, so each agent has its own arrangement.
  const stored = <Value>(part: string, fallback: Value) =>
    storedJson(`agent-${agent}-dashboard-${part}`, fallback)
  const order = stored<DashboardWidget[]>('component-order', [])
  const sizes = stored<Record<string, number>>('component-sizes', {})
  const visibility = stored<Record<string, boolean | null>>('component-visibility', {})
  const acknowledgments = stored<Partial<Record<AlertId, boolean>>>('alert-acknowledgments', {})

  /** Holds hidden widgets too, so that they come back to their place. */
  const orderedComponents = shallowRef<readonly DashboardWidget[]>(availableComponents)
  const componentSizes = ref(sizes.read())
  const componentVisibility = ref(visibility.read())
  const alertAcknowledgments = ref(acknowledgments.read())

  const storedOrder = order.read()
  // An empty order leaves the default one in place and writes nothing. Any other is written back
  // once it has been matched, which drops entries for widgets that no longer exist.
  if (storedOrder.length) {
    orderedComponents.value = orderWidgets(storedOrder, availableComponents)
    saveOrder()
  }

  function saveOrder() {
    order.write([...orderedComponents.value])
  }

  // Only an explicit false hides a widget; a missing or null entry shows it.
  const isVisible = ({ id }: DashboardWidget) => componentVisibility.value[id] !== false

  const orderedVisibleComponents = computed(() =>
    orderedComponents.value.filter(widget => canBeRendered(widget) && isVisible(widget)),
  )
  // Widths depend on which widgets are drawn before, so hiding one can change the width of those
  // after it.
  const shownSizes = computed(() => widgetSizes(orderedVisibleComponents.value, componentSizes.value))
  const getComponentSize = ({ id, defaultSize }: DashboardWidget) => shownSizes.value.get(id) ?? defaultSize

  function resizeComponent(widget: DashboardWidget, wanted: number) {
    const size = limitSize(wanted)
    // Compares with the drawn width, not the stored one. An unsized widget with a default of 4
    // that is drawn as 3 stays unsized when 3 is wanted, and so goes on filling its row.
    if (size === getComponentSize(widget)) return
    // The new width is merged into a fresh read of the stored ones, so those of other widgets are
    // kept.
    componentSizes.value = { ...sizes.read(), [widget.id]: size }
    sizes.write(componentSizes.value)
  }

  function toggleComponentVisibility(widget: DashboardWidget) {
    componentVisibility.value = { ...visibility.read(), [widget.id]: !isVisible(widget) }
    visibility.write(componentVisibility.value)
  }

  function acknowledgeAlert(id: AlertId) {
    alertAcknowledgments.value = { ...acknowledgments.read(), [id]: true }
    acknowledgments.write(alertAcknowledgments.value)
  }

  function resetDashboard() {
    orderedComponents.value = availableComponents
    componentSizes.value = {}
    // An explicit false, so the chart stays hidden until it is toggled.
    componentVisibility.value = { 'agent-metrics': false }
    alertAcknowledgments.value = {}
    saveOrder()
    sizes.write(componentSizes.value)
    visibility.write(componentVisibility.value)
    acknowledgments.write(alertAcknowledgments.value)
  }

  return {
    /** Whatever the host and the user allow, hidden or not. */
    offered: computed(() => availableComponents.filter(canBeRendered)),
    orderedVisibleComponents,
    alertAcknowledgments,
    isVisible,
    getComponentSize,
    resizeComponent,
    /** For the eye only, until `saveOrder`. */
    moveComponent: (id: string, toPlaceOf: string) => {
      orderedComponents.value = moveWidget(orderedComponents.value, id, toPlaceOf)
    },
    saveOrder,
    toggleComponentVisibility,
    acknowledgeAlert,
    resetDashboard,
  }
}
