export type Side = 'top' | 'right' | 'bottom' | 'left'

interface Box {
  left: number
  top: number
  width: number
  height: number
}

interface Wish {
  side: Side
  /** Between the anchor and what floats beside it, in pixels. */
  gap: number
  /** Along the anchor's edge. */
  align: 'start' | 'center'
}

const EDGE_PX = 8
const opposite: Record<Side, Side> = { top: 'bottom', bottom: 'top', left: 'right', right: 'left' }

/** Where something of a size goes beside its anchor: on the other side if only that one has room, never out of the window. */
export function placeBeside(
  anchor: Box,
  size: { width: number; height: number },
  room: { width: number; height: number },
  { side, gap, align }: Wish,
) {
  const shift = (edge: number, own: number) => (align === 'center' ? (edge - own) / 2 : 0)
  const at = (to: Side) =>
    ({
      top: { left: anchor.left + shift(anchor.width, size.width), top: anchor.top - gap - size.height },
      bottom: { left: anchor.left + shift(anchor.width, size.width), top: anchor.top + anchor.height + gap },
      left: { left: anchor.left - gap - size.width, top: anchor.top + shift(anchor.height, size.height) },
      right: { left: anchor.left + anchor.width + gap, top: anchor.top + shift(anchor.height, size.height) },
    })[to]

  const fits = (to: Side) => {
    const { left, top } = at(to)
    return to === 'top' || to === 'bottom'
      ? top >= EDGE_PX && top + size.height <= room.height - EDGE_PX
      : left >= EDGE_PX && left + size.width <= room.width - EDGE_PX
  }
  const { left, top } = at(!fits(side) && fits(opposite[side]) ? opposite[side] : side)
  const inside = (value: number, own: number, whole: number) =>
    Math.max(EDGE_PX, Math.min(value, whole - own - EDGE_PX))
  return { left: inside(left, size.width, room.width), top: inside(top, size.height, room.height) }
}
