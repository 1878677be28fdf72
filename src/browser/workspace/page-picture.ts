import type { WorkspaceState } from '#browser/workspace/state'
import { byId } from '#kit/page'

/** The picture of the page, what it covers of its place, and the pointer on it. */
let [shown, pointed, cursorTimer] = [-1, -1, undefined as ReturnType<typeof setTimeout> | undefined]

export function showPicture(state: WorkspaceState): void {
  const { shotGen, snapshot, frameUrl, pageTitle, currentUrl, cursorGen } = state
  const picture = byId<HTMLImageElement>('bwSnapshot')
  const frame = byId<HTMLIFrameElement>('bwFrame')
  if (frame.hidden === Boolean(frameUrl)) frame.hidden = !frameUrl
  if (frameUrl ? frame.getAttribute('src') !== frameUrl : frame.hasAttribute('src')) {
    if (frameUrl) frame.src = frameUrl
    else frame.removeAttribute('src')
  }
  const hasPicture = Boolean(snapshot) && !frameUrl
  if (picture.hidden === hasPicture) picture.hidden = !hasPicture
  if (snapshot && shotGen !== shown) picture.src = snapshot
  shown = shotGen
  const name = `Picture of the page: ${pageTitle || currentUrl}`
  if (picture.alt !== name) picture.alt = name
  if (cursorGen === pointed) return
  pointed = cursorGen
  markPointer(state)
}

/** Where the picture stands in its element, which it fills as far as its form allows. */
export function letterboxMap44(
  box: { width: number; height: number },
  { w, h }: { w: number; h: number },
): { scale: number; left: number; top: number } | null {
  if (!w || !h || !box.width || !box.height) return null
  const scale = Math.min(box.width / w, box.height / h)
  return { scale, left: (box.width - w * scale) / 2, top: (box.height - h * scale) / 2 }
}

/** The place in the page, in its own pixels, that lies under a place of the window. Null beside the picture. */
export function pointUnder(
  { x, y }: { x: number; y: number },
  { shotW: w, shotH: h }: WorkspaceState,
): { x: number; y: number } | null {
  const box = byId('bwSnapshot').getBoundingClientRect()
  const map = letterboxMap44(box, { w, h })
  if (!map) return null
  const place = {
    x: Math.round((x - box.left - map.left) / map.scale),
    y: Math.round((y - box.top - map.top) / map.scale),
  }
  return place.x >= 0 && place.x <= w && place.y >= 0 && place.y <= h ? place : null
}

/** How much larger than the page its picture is. */
export function shownScale({ shotW: w, shotH: h }: WorkspaceState): number {
  return letterboxMap44(byId('bwSnapshot').getBoundingClientRect(), { w, h })?.scale ?? 1
}

const pointerMs = 1400

function markPointer({ cursor, shotW: w, shotH: h }: WorkspaceState): void {
  const mark = byId('bwCursor')
  clearTimeout(cursorTimer)
  const map = letterboxMap44(byId('bwSnapshot').getBoundingClientRect(), { w, h })
  mark.hidden = !(cursor && map)
  if (!cursor || !map) return
  mark.style.translate = `${map.left + cursor.x * map.scale}px ${map.top + cursor.y * map.scale}px`
  cursorTimer = setTimeout(() => {
    mark.hidden = true
  }, pointerMs)
}
