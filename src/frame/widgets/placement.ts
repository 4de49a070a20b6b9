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

/**
 * Where something of a size goes beside its anchor: on the other side if only that one has room, never out of the
 * window. What doesn't fit to the right of its anchor's left edge ends with the right one.
 */
export function placeBeside(
  anchor: Box,
  size: { width: number; height: number },
  room: { width: number; height: number },
  { side, gap, align }: Wish,
) {
  function along(start: number, edge: number, own: number, whole: number) {
    if (align === 'center') return start + (edge - own) / 2
    return start + own > whole - EDGE_PX ? start + edge - own : start
  }
  const alignedLeft = along(anchor.left, anchor.width, size.width, room.width)
  const alignedTop = along(anchor.top, anchor.height, size.height, room.height)
  const at = (to: Side) =>
    ({
      top: { left: alignedLeft, top: anchor.top - gap - size.height },
      bottom: { left: alignedLeft, top: anchor.top + anchor.height + gap },
      left: { left: anchor.left - gap - size.width, top: alignedTop },
      right: { left: anchor.left + anchor.width + gap, top: alignedTop },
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
