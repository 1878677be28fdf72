import { onPresses, type Trail } from '#kit/presses'

interface Point {
  x: number
  y: number
}

/** A short press that moves nothing. */
interface Tap extends Point {
  /** It follows another one at once. */
  isSecond: boolean
  isOnPicture: boolean
}

export interface ZoomOptions {
  /** What is enlarged and moved about; it may be another one each time. */
  picture(): HTMLElement
  /** What a finger does that pulls the area down far enough. */
  close(): void
  /** For pictures that follow one another: a swipe leads to the next or to the one before. */
  turn?(step: 1 | -1): void
  /** An enlarged picture stays where it was let go, instead of going back to the middle. */
  staysPut?: boolean
  tap(tap: Tap): void
  whenEnlarged?(factor: number): void
}

export interface Zoom {
  readonly factor: number
  /** Enlarges to so many times the usual size, in `staysPut` around a point of the window. */
  enlarge(factor: number, around?: Point): void
  moveBy(x: number, y: number): void
  reset(): void
}

/** The pull past which letting go closes. */
export const PAN_DISMISS105 = 120
const furthestPull = 200
const largest = 4
const leastSwipe = 60
const tapMs = 300

/** Two fingers enlarge, one moves about, pulls down or taps twice; a mouse does the same on a picture. */
export function bindZoom(area: HTMLElement, options: ZoomOptions): Zoom {
  const { picture, close, turn, staysPut, tap, whenEnlarged } = options
  let factor = 1
  let pan: Point = { x: 0, y: 0 }
  let lastTap = Number.NEGATIVE_INFINITY

  const show = () => {
    const isUsual = factor === 1 && pan.x === 0 && pan.y === 0
    picture().style.transform = isUsual ? '' : `translate(${pan.x}px, ${pan.y}px) scale(${factor})`
    settleTouch()
  }

  /** What the browser may do with a finger by itself: scroll, but never what is left to this file. */
  const settleTouch = () => {
    const scrolls = area.scrollHeight > area.clientHeight
    area.style.touchAction = factor > 1 || !scrolls ? 'none' : 'pan-y'
    // At the top, a pull is not the browser's. Safari doesn't know this word and keeps the one above.
    if (factor === 1 && scrolls && area.scrollTop <= 0) area.style.touchAction = 'pan-down'
  }

  const pull = (distance: number) => {
    area.toggleAttribute('data-pulled', distance > 0)
    area.style.translate = distance > 0 ? `0 ${Math.min(distance, furthestPull)}px` : ''
  }

  /** Never so far that the picture leaves the view. */
  const within = ({ x, y }: Point): Point => {
    const { offsetWidth, offsetHeight } = picture()
    const limit = (value: number, size: number, view: number) => {
      const room = Math.max(0, size * factor - view) / 2
      return Math.min(room, Math.max(-room, value))
    }
    return { x: limit(x, offsetWidth, area.clientWidth), y: limit(y, offsetHeight, area.clientHeight) }
  }

  const enlarge = (wanted: number, around?: Point) => {
    const next = Math.min(largest, Math.max(1, wanted))
    if (staysPut && around) {
      const { left, top, width, height } = area.getBoundingClientRect()
      const [x, y] = [around.x - left - width / 2, around.y - top - height / 2]
      const growth = next / factor
      pan = { x: x - (x - pan.x) * growth, y: y - (y - pan.y) * growth }
    }
    factor = next
    if (staysPut) pan = within(pan)
    show()
    whenEnlarged?.(factor)
  }

  const reset = () => {
    pan = { x: 0, y: 0 }
    pull(0)
    enlarge(1)
  }

  const countTap = ({ x, y }: Point, isOnPicture: boolean) => {
    const now = performance.now()
    const isSecond = now - lastTap < tapMs
    lastTap = isSecond ? Number.NEGATIVE_INFINITY : now
    tap({ x, y, isSecond, isOnPicture })
  }

  onPresses(area, ({ pointerType, target }) => {
    // Elsewhere a mouse selects text.
    if (pointerType === 'mouse' && !(target as Element).matches('img')) return null
    const canTap = !(target as Element).closest('button, a, audio, video')
    const before = pan
    const isSideways = ({ right, down }: Trail) => turn !== undefined && Math.abs(right) > Math.abs(down)
    return {
      slack: 8,
      move(trail) {
        const { right, down, hasMoved } = trail
        if (!hasMoved) return
        if (factor > 1) pan = staysPut ? within({ x: before.x + right, y: before.y + down }) : { x: right, y: down }
        else pan = { x: isSideways(trail) ? right : 0, y: 0 }
        show()
        pull(factor === 1 && !isSideways(trail) ? down : 0)
      },
      cancel: () => pull(0),
      end(trail) {
        const { right, down, hasMoved, time } = trail
        pull(0)
        if (!hasMoved) return canTap && time < tapMs ? countTap(trail, target === picture()) : undefined
        swallowClick(area)
        if (factor > 1 && staysPut) return
        pan = { x: 0, y: 0 }
        show()
        if (factor > 1) return
        if (!isSideways(trail)) return down > PAN_DISMISS105 ? close() : undefined
        if (Math.abs(right) > leastSwipe) turn?.(right < 0 ? 1 : -1)
      },
    }
  })

  onPinch(area, () => {
    const before = factor
    return (growth, middle) => enlarge(before * growth, middle)
  })
  area.addEventListener('dragstart', (event) => event.preventDefault())
  area.addEventListener('scroll', settleTouch, { passive: true })
  area.addEventListener('load', settleTouch, true)

  return {
    get factor() {
      return factor
    },
    enlarge,
    moveBy(x, y) {
      pan = within({ x: pan.x + x, y: pan.y + y })
      show()
    },
    reset,
  }
}

type Growing = (growth: number, middle: Point) => void

function onPinch(area: HTMLElement, begin: () => Growing): void {
  const fingers = new Map<number, Point>()
  let pinch: { distance: number; grow: Growing } | null = null
  const note = ({ pointerId, clientX: x, clientY: y }: PointerEvent) => fingers.set(pointerId, { x, y })
  const spread = () => {
    const [one, other] = Array.from(fingers.values()) as [Point, Point]
    const middle = { x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 }
    return { distance: Math.hypot(one.x - other.x, one.y - other.y) || 1, middle }
  }
  area.addEventListener('pointerdown', (event) => {
    if (event.isPrimary) fingers.clear()
    note(event)
    pinch = fingers.size === 2 ? { distance: spread().distance, grow: begin() } : null
  })
  area.addEventListener('pointermove', (event) => {
    if (!pinch || !fingers.has(event.pointerId)) return
    note(event)
    const { distance, middle } = spread()
    pinch.grow(distance / pinch.distance, middle)
  })
  for (const type of ['pointerup', 'pointercancel'] as const) {
    area.addEventListener(type, ({ pointerId }) => {
      fingers.delete(pointerId)
      pinch = null
    })
  }
  // Trackpads tell of a pinch in this way.
  const turnWheel = (event: WheelEvent) => {
    if (!event.ctrlKey) return
    event.preventDefault()
    begin()(Math.exp(-event.deltaY / 100), { x: event.clientX, y: event.clientY })
  }
  area.addEventListener('wheel', turnWheel, { passive: false })
}

/** A mouse that has moved something sends one when it is let go. It comes at once or not at all. */
function swallowClick(area: HTMLElement): void {
  const swallow = (event: Event) => event.stopPropagation()
  area.addEventListener('click', swallow, true)
  setTimeout(() => area.removeEventListener('click', swallow, true))
}
