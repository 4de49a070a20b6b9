import type { Chart, Plugin } from 'chart.js'
import { isDarkMode } from '@/core/theme/isDarkMode'

/** What follows the pointer on one chart, drawn over it. */

interface Position {
  x: number
  y: number
}

const looks = {
  light: { line: '#9CA3AF', border: '#2563EB', area: 'rgba(59,130,246,0.15)' },
  dark: { line: '#4B5563', border: '#60A5FA', area: 'rgba(96,165,250,0.15)' },
}
const look = () => looks[isDarkMode.value ? 'dark' : 'light']

/** Narrower boxes are presses of an unsteady hand. */
const MIN_BOX_PX = 12

/** A dashed line down and one across. */
export function customCrosshair(): Plugin<'line'> {
  let at: Position | undefined
  return {
    id: 'customCrosshair',
    afterEvent(_chart, args) {
      const { type, x, y } = args.event
      const before = at
      at = type !== 'mouseout' && args.inChartArea && x !== null && y !== null ? { x, y } : undefined
      if (at || before) args.changed = true
    },
    afterDraw({ ctx, chartArea: { top, bottom, left, right } }) {
      if (!at) return
      ctx.save()
      ctx.beginPath()
      ctx.setLineDash([4, 2])
      ctx.lineWidth = 1
      ctx.strokeStyle = look().line
      ctx.moveTo(at.x, top)
      ctx.lineTo(at.x, bottom)
      ctx.moveTo(left, at.y)
      ctx.lineTo(right, at.y)
      ctx.stroke()
      ctx.restore()
    },
  }
}

/** A box that is drawn over the chart chooses a stretch of time. */
export function boxSelection(choose: (range: { min: number; max: number }) => void): Plugin<'line'> {
  let from: Position | undefined
  let to: Position | undefined

  function finish(chart: Chart, start: Position, end: Position) {
    const [left, right] = [Math.min(start.x, end.x), Math.max(start.x, end.x)]
    const isInside = left >= chart.chartArea.left && Math.min(start.y, end.y) >= chart.chartArea.top
    if (right - left < MIN_BOX_PX || !isInside) return
    const [min, max] = [left, right].map(x => chart.scales.x!.getValueForPixel(x) ?? Number.NaN)
    if (Number.isFinite(min) && Number.isFinite(max)) choose({ min: min!, max: max! })
  }

  return {
    id: 'boxSelection',
    afterEvent(chart, args) {
      const { type, x, y, native } = args.event
      if (x === null || y === null) return
      const isMain = native instanceof MouseEvent && native.button === 0 && !native.shiftKey
      if (type === 'mousedown' && args.inChartArea && isMain) from = to = { x, y }
      else if (!from) return
      else if (type === 'mousemove') to = { x, y }
      else if (type === 'mouseup' || type === 'mouseout') {
        finish(chart, from, to!)
        from = to = undefined
      }
      args.changed = true
    },
    afterDraw({ ctx }) {
      if (!from || !to) return
      const box = [from.x, from.y, to.x - from.x, to.y - from.y] as const
      ctx.save()
      ctx.fillStyle = look().area
      ctx.strokeStyle = look().border
      ctx.lineWidth = 1
      ctx.fillRect(...box)
      ctx.strokeRect(...box)
      ctx.restore()
    },
  }
}
