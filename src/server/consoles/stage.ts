export interface Point {
  x: number
  y: number
}
export interface Size {
  width: number
  height: number
}

/**
 * Where a place of the page lies in a picture, as shares of its width and height. The picture is shown whole in the
 * middle of its box; on the margins beside it there is no point.
 */
export function pointInPicture(place: Point, box: Point & Size, natural: Size): Point | undefined {
  const width = natural.width || box.width
  const height = natural.height || box.height
  const scale = Math.min(box.width / width, box.height / height)
  if (!(scale > 0)) return undefined

  const x = (place.x - box.x - (box.width - width * scale) / 2) / (width * scale)
  const y = (place.y - box.y - (box.height - height * scale) / 2) / (height * scale)
  return x >= 0 && x <= 1 && y >= 0 && y <= 1 ? { x, y } : undefined
}

const MARGIN_PX = 24

/** The size of a picture over the whole page: as large as the window lets it, but never larger than it is. */
export function enlargedSize(picture: Size, page: Size): Size {
  const width = picture.width || 960
  const height = picture.height || 540
  const scale = Math.min(
    1,
    Math.max(320, page.width - 2 * MARGIN_PX) / width,
    Math.max(240, page.height - 2 * MARGIN_PX) / height,
  )
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

const STEP_PX = 40
/** By the event's `deltaMode`: pixels, lines, pages. */
const PX_PER_DELTA = [1, 40, 400]

/** Gathers small turns of a wheel. Each call answers with the step that the game gets, at most one: up is 1. */
export function createWheelSteps() {
  let gathered = 0
  return ({ deltaY, deltaMode }: { deltaY: number; deltaMode: number }): 1 | -1 | undefined => {
    gathered += deltaY * (PX_PER_DELTA[deltaMode] ?? 1)
    if (Math.abs(gathered) < STEP_PX) return undefined
    const step = gathered > 0 ? -1 : 1
    gathered = 0
    return step
  }
}
