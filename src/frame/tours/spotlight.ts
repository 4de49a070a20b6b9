import type { TourStep } from '@/core/stores/tour'

interface Size {
  width: number
  height: number
}
export interface Box extends Size {
  x: number
  y: number
}

const GAP_PX = 12
const EDGE_PX = 10
const PADDING_PX = 8

/** The part of the page that stays bright: the target with some room around it. */
export function spotlightAround({ x, y, width, height }: Box, padding?: number): Box {
  const room = padding || PADDING_PX
  return { x: x - room, y: y - room, width: width + 2 * room, height: height + 2 * room }
}

/** Everything but the hole. The outline runs down its left side, around it, and back. */
export function clipAround({ x, y, width, height }: Box): string {
  const [left, top, right, bottom] = [x, y, x + width, y + height].map(edge => `${edge}px`)
  const points = [
    ...['0% 0%', '0% 100%', `${left} 100%`, `${left} ${top}`, `${right} ${top}`],
    ...[`${right} ${bottom}`, `${left} ${bottom}`, `${left} 100%`, '100% 100%', '100% 0%'],
  ]
  return `polygon(${points.join(', ')})`
}

/**
 * Beside the target on the step's side, but never out of the window. Without a target in its middle. `arrow` says
 * where on the edge that faces the target its middle lies.
 */
export function placePopover(
  target: Box | undefined,
  size: Size,
  room: Size,
  side: NonNullable<TourStep['position']>,
) {
  const inside = (at: number, own: number, whole: number) => {
    const left = Math.max(at, EDGE_PX)
    return left + own > whole - EDGE_PX ? whole - own - EDGE_PX : left
  }
  const { x, y, width, height } = target ?? { x: 0, y: 0, ...room }
  const middle = { left: x + (width - size.width) / 2, top: y + (height - size.height) / 2 }
  const beside = {
    top: { ...middle, top: y - size.height - GAP_PX },
    bottom: { ...middle, top: y + height + GAP_PX },
    left: { ...middle, left: x - size.width - GAP_PX },
    right: { ...middle, left: x + width + GAP_PX },
  }
  const wished = target ? beside[side] : middle
  const left = inside(wished.left, size.width, room.width)
  const top = inside(wished.top, size.height, room.height)

  const onEdge = (at: number, edge: number) => Math.max(GAP_PX, Math.min(at, edge - GAP_PX))
  const arrow =
    side === 'top' || side === 'bottom'
      ? onEdge(x + width / 2 - left, size.width)
      : onEdge(y + height / 2 - top, size.height)
  return { left, top, arrow }
}
