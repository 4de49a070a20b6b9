import type { Chart, ChartConfiguration, ChartData, ChartType } from 'chart.js'
import { onBeforeUnmount, onMounted, shallowRef, toRaw, type Ref } from 'vue'

/** A chart on `canvas` for as long as the component lives; undefined until the library has been loaded. */
export function useChart<Type extends ChartType>(
  canvas: Readonly<Ref<HTMLCanvasElement | null>>,
  configuration: () => ChartConfiguration<Type, number[], unknown>,
) {
  const chart = shallowRef<Chart<Type, number[], unknown>>()
  let isGone = false

  onMounted(async () => {
    const library = await import('./chartLibrary')
    if (!isGone && canvas.value) chart.value = new library.Chart(canvas.value, configuration())
  })
  onBeforeUnmount(() => {
    isGone = true
    chart.value?.destroy()
  })
  return chart
}

/**
 * A copy that the library may keep and change. A series that was drawn before keeps its object, and with it
 * the operator's choice to hide it.
 */
export function chartData<Type extends ChartType>(
  data: ChartData<Type, number[], unknown>,
  drawn?: ChartData<Type, number[], unknown>,
): ChartData<Type, number[], unknown> {
  const drawnBefore = [...(drawn?.datasets ?? [])]
  return {
    labels: [...(data.labels ?? [])],
    datasets: data.datasets.map(series => {
      // Two series can bear one label, so each drawn one is taken once.
      const place = drawnBefore.findIndex(other => other.label === series.label)
      const before = place < 0 ? {} : drawnBefore.splice(place, 1)[0]!
      return Object.assign(before, toRaw(series), { data: [...series.data] }) as typeof series
    }),
  }
}
