import type { ChartOptions, ScaleOptionsByType } from 'chart.js'
import { dateWriter, formatMoment } from '@/core/texts/dates'
import { chartColor, chartFont, legendLook, tooltipLook } from './chartLook'
import { metricText } from './metricsAxes'

/** The look of every chart that shows a server's load over time, whatever measures it has. */
export function metricsOptions({
  playersTop,
  percentTop = 100,
  isSmall = false,
}: {
  playersTop: number
  percentTop?: number
  isSmall?: boolean
}): ChartOptions<'line'> {
  const time = dateWriter({ hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
  const ticks = { color: chartColor('textColor'), font: chartFont }
  const hidden = (max?: number): Partial<ScaleOptionsByType<'linear'>> & { type: 'linear' } => ({
    type: 'linear',
    display: false,
    position: 'right',
    min: 0,
    ...(max && { max }),
  })

  return {
    animation: false,
    maintainAspectRatio: false,
    resizeDelay: 200,
    layout: { padding: { top: 2, bottom: 6, left: 4, right: 20 } },
    interaction: { mode: 'index', intersect: false },
    elements: {
      line: { borderWidth: isSmall ? 1.5 : 2, tension: 0.3 },
      point: { radius: 0, hoverRadius: 3, borderWidth: 2 },
    },
    scales: {
      x: {
        type: 'time',
        time: { unit: 'minute' },
        grid: { display: false },
        border: { display: false },
        ticks: { ...ticks, maxRotation: 0, autoSkipPadding: 80, callback: value => time(Number(value)) },
      },
      y: {
        min: 0,
        max: percentTop,
        title: { display: !isSmall, text: 'Usage (%)', color: chartColor('textColor'), font: chartFont },
        grid: { color: chartColor('gridColor'), drawTicks: false },
        border: { display: false },
        ticks: { ...ticks, padding: 8, stepSize: 25, autoSkipPadding: 14, callback: value => `${value}%` },
      },
      y1: hidden(1024 ** 3),
      y2: hidden(playersTop),
      y3: hidden(),
      y4: hidden(),
      y5: hidden(1000),
    },
    plugins: {
      legend: legendLook(
        isSmall ? ({ yAxisID, label }) => yAxisID === 'y' || label === 'Players' : undefined,
      ),
      tooltip: {
        ...tooltipLook(),
        callbacks: {
          title: ([point]) => (point?.parsed.x ? formatMoment(point.parsed.x) : ''),
          label: ({ dataset, parsed }) => `${dataset.label}: ${metricText(dataset.yAxisID, parsed.y ?? 0)}`,
        },
      },
    },
  }
}
