import { pointUnder, shownScale } from '#browser/workspace/page-picture'
import { command } from '#browser/workspace/send'
import type { WorkspaceState } from '#browser/workspace/state'
import { wireKeys } from '#browser/workspace/typing'
import { byId } from '#kit/page'
import { type Gesture, onPresses } from '#kit/presses'

type Place = { x: number; y: number }

/** So many pixels still are a tap. */
const slack = 8
/** What a flick loses with each step, and how slow it is when it ends, in pixels for each millisecond. */
const glide = { step: 50, keeps: 0.8, until: 0.06 }

/** Taps, the wheel, the mouse and the finger on the picture of the page. */
export function wirePage(now: () => WorkspaceState | null): void {
  const picture = byId('bwSnapshot')
  const keys = wireKeys(() => isUsers(now()))
  let gliding: ReturnType<typeof setInterval> | undefined
  const stop = () => clearInterval(gliding)

  const placeOf = (at: Place) => {
    const state = now()
    return state && pointUnder(at, state)
  }
  const scroll = (at: Place, right: number, down: number) => {
    const state = now()
    const place = placeOf(at)
    if (!state || !place) return
    const scale = shownScale(state)
    command('viewport-pan', { ...place, dx: right / scale, dyFrac: down / scale / state.shotH })
  }

  onPresses(picture, (first) => {
    stop()
    if (!now()?.hasLiveSession) return null
    return first.pointerType === 'mouse' ? drag(first) : flick(first)
  })

  /** A finger moves the page, which glides on for a while. */
  function flick({ clientX, clientY }: PointerEvent): Gesture {
    const from = { x: clientX, y: clientY }
    let [right, down, speed, time] = [0, 0, 0, 0]
    return {
      slack,
      move(trail) {
        if (!trail.hasMoved || !isUsers(now())) return
        const [x, y] = [right - trail.right, down - trail.down]
        speed = trail.time > time ? y / (trail.time - time) : speed
        ;[right, down, time] = [trail.right, trail.down, trail.time]
        scroll(from, x, y)
      },
      end(trail) {
        if (!trail.hasMoved) return tap(trail)
        if (trail.time - time > 80) return
        gliding = setInterval(() => {
          speed *= glide.keeps
          if (Math.abs(speed) < glide.until || !isUsers(now())) stop()
          else scroll(from, 0, speed * glide.step)
        }, glide.step)
      },
    }
  }

  /** A mouse holds what it has pressed: a slider, a map, the end of a selection. */
  function drag({ clientX, clientY }: PointerEvent): Gesture {
    const from = placeOf({ x: clientX, y: clientY })
    let isHeld = false
    return {
      slack: 4,
      move(trail) {
        if (!trail.hasMoved || !from || !isUsers(now())) return
        if (!isHeld) command('viewport-pointer', { kind: 'down', ...from })
        isHeld = true
      },
      end(trail) {
        if (!isHeld) return tap(trail)
        command('viewport-pointer', { kind: 'up', ...(placeOf(trail) ?? from!) })
        keys.follow(trail)
      },
    }
  }

  let lastTap = { x: 0, y: 0, time: 0, count: 0 }

  function tap(at: Place): void {
    const state = now()
    const place = placeOf(at)
    if (!state || !place) return
    if (!isUsers(state)) {
      command('viewport-refused')
      return
    }
    keys.follow(at)
    if (!state.pointerOn) return
    const isAgain =
      performance.now() - lastTap.time < 400 && Math.hypot(place.x - lastTap.x, place.y - lastTap.y) < slack
    const count = isAgain ? lastTap.count + 1 : 1
    lastTap = { ...place, time: performance.now(), count }
    if (count === 1) command('viewport-click', { fx: place.x / state.shotW, fy: place.y / state.shotH })
    // A second one at the same place marks a word, a third the line.
    else for (const kind of ['down', 'up'] as const) command('viewport-pointer', { kind, ...place, count })
  }

  // Many pages have a menu of their own there. That of this picture would only save it.
  picture.addEventListener('contextmenu', (event) => {
    event.preventDefault()
    const place = event.button === 2 && isUsers(now()) && placeOf({ x: event.clientX, y: event.clientY })
    if (!place) return
    for (const kind of ['down', 'up'] as const) command('viewport-pointer', { kind, ...place, button: 'right' })
  })
  // Else it would take the focus from whoever is typing.
  picture.addEventListener('mousedown', (event) => event.preventDefault())
  picture.addEventListener('pointermove', ({ pointerType, clientX: x, clientY: y }) => {
    const place = pointerType === 'mouse' && isUsers(now()) && placeOf({ x, y })
    if (place) command('viewport-pointer', { kind: 'move', ...place })
  })
  picture.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault()
      if (!isUsers(now())) return
      // Firefox counts in lines.
      const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? 20 : 1
      const isAcross = event.shiftKey && !event.deltaX
      scroll(
        { x: event.clientX, y: event.clientY },
        (isAcross ? event.deltaY : event.deltaX) * unit,
        isAcross ? 0 : event.deltaY * unit,
      )
    },
    { passive: false },
  )

  let resizing: ReturnType<typeof setTimeout> | undefined
  new ResizeObserver(([entry]) => {
    clearTimeout(resizing)
    if (entry!.contentRect.height > 0) resizing = setTimeout(() => command('viewport-size'), 200)
  }).observe(byId('bwViewport'))
}

function isUsers(state: WorkspaceState | null): boolean {
  return Boolean(state?.hasLiveSession && state.owner === 'user' && !state.inputLocked)
}
