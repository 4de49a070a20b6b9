import type { WindowBounds } from '@/bridge/channels'
import type { Bounds, Rectangle } from '../shell/shell'

/** The main window's size, and its place if one was saved. */
export function restoreBounds(saved: WindowBounds | undefined): Bounds {
  const { x, y, width = 1920, height = 1080, isMaximized = false } = isObject(saved) ? saved : {}
  const size = { width, height, isMaximized }
  return typeof x === 'number' && typeof y === 'number' ? { x, y, ...size } : size
}

/** False when the display on which the window stood is gone. */
export function isOnDisplay({ x, y, width, height }: Bounds, displays: Rectangle[]): boolean {
  if (x === undefined || y === undefined) return false
  return displays.some(
    display =>
      x < display.x + display.width &&
      x + width > display.x &&
      y < display.y + display.height &&
      y + height > display.y,
  )
}

const isObject = (value: unknown) => value !== null && typeof value === 'object'
