interface Point {
  x: number
  y: number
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
  /** Without it, whoever owns the area says what a tap does. */
  doubleTap?: boolean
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
const leastMove = 8
const leastSwipe = 60
const tapMs = 300

/** Two fingers enlarge, one moves about, pulls down or taps twice; a mouse does the same on a picture. */
export function bindZoom(area: HTMLElement, options: ZoomOptions): Zoom {
  const { picture, close, turn, staysPut, doubleTap, whenEnlarged } = options
  const down = new Map<number, Point>()
  let factor = 1
  let pan: Point = { x: 0, y: 0 }
  let pinch: { distance: number; factor: number } | null = null
  let start = { x: 0, y: 0, at: 0, pan, canTap: false }
  let hasMoved = false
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
    const [width, height] = [offsetWidth * factor - area.clientWidth, offsetHeight * factor - area.clientHeight]
    const limit = (value: number, room: number) =>
      Math.min(Math.max(value, -Math.max(room, 0) / 2), Math.max(room, 0) / 2)
    return { x: limit(x, width), y: limit(y, height) }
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
    factor = 1
    pan = { x: 0, y: 0 }
    show()
    pull(0)
    whenEnlarged?.(1)
  }

  const begin = (id: number, canTap: boolean) => {
    start = { ...down.get(id)!, at: performance.now(), pan, canTap }
  }

  const follow = (id: number, { x, y }: Point) => {
    const [right, below] = [x - start.x, y - start.y]
    if (!hasMoved && Math.max(Math.abs(right), Math.abs(below)) > leastMove) {
      hasMoved = true
      // From here on it comes here too when it leaves the area.
      area.setPointerCapture?.(id)
    }
    if (!hasMoved) return
    if (factor > 1) {
      pan = staysPut ? within({ x: start.pan.x + right, y: start.pan.y + below }) : { x: right, y: below }
      show()
    } else if (turn && Math.abs(right) > Math.abs(below)) {
      pull(0)
      pan = { x: right, y: 0 }
      show()
    } else {
      pull(below)
    }
  }

  const letGo = ({ x, y }: Point) => {
    const [right, below] = [x - start.x, y - start.y]
    const isSideways = Math.abs(right) > Math.abs(below)
    pull(0)
    if (!hasMoved) return tap()
    swallowClick(area)
    if (factor === 1 && turn && isSideways) {
      reset()
      if (Math.abs(right) > leastSwipe) turn(right < 0 ? 1 : -1)
    } else if (factor === 1 && below > PAN_DISMISS105) {
      close()
    } else if (!staysPut || factor === 1) {
      pan = { x: 0, y: 0 }
      show()
    }
  }

  const tap = () => {
    const now = performance.now()
    if (!doubleTap || !start.canTap || now - start.at >= tapMs) return
    if (now - lastTap >= tapMs) {
      lastTap = now
      return
    }
    lastTap = Number.NEGATIVE_INFINITY
    pan = { x: 0, y: 0 }
    enlarge(factor > 1 ? 1 : 2)
  }

  area.addEventListener('pointerdown', (event) => {
    const target = event.target as Element
    // Elsewhere a mouse selects text.
    if (event.pointerType === 'mouse' && (event.button !== 0 || !target.matches('img'))) return
    if (event.isPrimary) down.clear()
    down.set(event.pointerId, { x: event.clientX, y: event.clientY })
    hasMoved = down.size > 1
    pinch = down.size === 2 ? { distance: spread(down), factor } : null
    if (down.size === 1) begin(event.pointerId, !target.closest('button, a, audio, video'))
  })
  area.addEventListener('pointermove', (event) => {
    if (!down.has(event.pointerId)) return
    const point = { x: event.clientX, y: event.clientY }
    down.set(event.pointerId, point)
    if (pinch) enlarge((pinch.factor * spread(down)) / pinch.distance, middle(down))
    else if (down.size === 1) follow(event.pointerId, point)
  })
  area.addEventListener('pointerup', (event) => {
    if (!down.delete(event.pointerId)) return
    pinch = null
    const [left] = down.keys()
    if (left === undefined) letGo({ x: event.clientX, y: event.clientY })
    else begin(left, false)
  })
  area.addEventListener('pointercancel', (event) => {
    down.delete(event.pointerId)
    pinch = null
    pull(0)
  })
  // Trackpads tell of a pinch in this way.
  area.addEventListener(
    'wheel',
    (event) => {
      if (!event.ctrlKey) return
      event.preventDefault()
      enlarge(factor * Math.exp(-event.deltaY / 100), { x: event.clientX, y: event.clientY })
    },
    { passive: false },
  )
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

function spread(points: ReadonlyMap<number, Point>): number {
  const [one, other] = Array.from(points.values()) as [Point, Point]
  return Math.hypot(one.x - other.x, one.y - other.y) || 1
}

function middle(points: ReadonlyMap<number, Point>): Point {
  const [one, other] = Array.from(points.values()) as [Point, Point]
  return { x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 }
}

/** A mouse that has moved something sends one when it is let go. It comes at once or not at all. */
function swallowClick(area: HTMLElement): void {
  const swallow = (event: Event) => event.stopPropagation()
  area.addEventListener('click', swallow, true)
  setTimeout(() => area.removeEventListener('click', swallow, true))
}
