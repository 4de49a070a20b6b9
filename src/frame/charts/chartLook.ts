import type { Chart, ChartDataset, LegendOptions, ScriptableContext, TooltipOptions } from 'chart.js'
import { isDarkMode } from '@/core/theme/isDarkMode'
import { CHART_COLORS, createChartGradient, hexToRgbTriplet, THEME_COLORS } from '@/core/theme/themeColors'

/** A measure keeps its colour on every screen. */
export const MEASURE_COLORS = {
  cpu: THEME_COLORS.blue[500],
  memory: THEME_COLORS.green[500],
  players: THEME_COLORS.purple[500],
  queued: THEME_COLORS.pink[500],
  fps: THEME_COLORS.emerald[200],
  fpsAverage: THEME_COLORS.emerald[700],
  entities: THEME_COLORS.blue[200],
  ai: THEME_COLORS.orange[200],
  tickTime: THEME_COLORS.cyan[400],
  diskRead: THEME_COLORS.amber[200],
  diskWrite: THEME_COLORS.amber[700],
} as const

export const chartColor = (role: keyof typeof CHART_COLORS) =>
  CHART_COLORS[role][isDarkMode.value ? 'dark' : 'light']

/** Of ticks and legends, in pixels as the canvas wants it. */
export const chartFont = { family: '"Inter Variable", system-ui, sans-serif', size: 11 }

export const tooltipLook = () =>
  ({
    titleColor: chartColor('tooltipTitleColor'),
    bodyColor: chartColor('tooltipBodyColor'),
    backgroundColor: chartColor('tooltipBgColor'),
    borderColor: chartColor('tooltipBorderColor'),
    borderWidth: 1,
    cornerRadius: 4,
    padding: 8,
    titleFont: { ...chartFont, size: 12, weight: 500 },
    bodyFont: { ...chartFont, size: 12 },
    boxWidth: 8,
    boxHeight: 8,
    boxPadding: 4,
    caretSize: 0,
  }) satisfies Partial<TooltipOptions>

/** Above the plot at the left, a short line in the colour of each series, or of some. */
export const legendLook = (isNamed: (series: ChartDataset<'line', unknown[]>) => boolean = () => true) =>
  ({
    position: 'top',
    align: 'start',
    labels: {
      color: chartColor('tooltipBodyColor'),
      font: chartFont,
      usePointStyle: true,
      pointStyle: 'line',
      pointStyleWidth: 14,
      padding: 12,
      filter: ({ datasetIndex }, { datasets }) =>
        isNamed(datasets[datasetIndex!] as ChartDataset<'line', unknown[]>),
    } as LegendOptions<'line'>['labels'],
  }) satisfies Partial<LegendOptions<'line'>>

/** The `backgroundColor` of a series with `fill`: its colour, fading out from its highest value to the lower edge. */
export function fadingFill(color: string, opacity = 0.2) {
  const rgb = hexToRgbTriplet(color)
  const drawn = new WeakMap<Chart, { edges: string; gradient: CanvasGradient }>()

  return ({ chart, type, dataset }: ScriptableContext<'line'>) => {
    if (type !== 'dataset') return color // a point under the pointer
    const area = chart.chartArea
    if (!area) return undefined // the first pass only measures
    const { bottom } = area
    const top = Math.max(area.top, highestPoint(chart, dataset))
    const edges = `${top} ${bottom}`
    const before = drawn.get(chart)
    if (before?.edges === edges) return before.gradient
    const gradient = createChartGradient(chart.ctx, { top, bottom }, [
      { stop: 0, color: `rgba(${rgb}, 0)` },
      { stop: 1, color: `rgba(${rgb}, ${opacity})` },
    ])
    drawn.set(chart, { edges, gradient })
    return gradient
  }
}

function highestPoint(chart: Chart, { data, yAxisID = 'y' }: ChartDataset<'line', unknown[]>) {
  const highest = data.reduce<number>((most, value) => (Number(value) > most ? Number(value) : most), 0)
  return chart.scales[yAxisID]!.getPixelForValue(highest)
}
