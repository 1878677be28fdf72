/*
 * Turns taps, flicks and the wheel on the picture of the page into commands. Places and distances
 * are converted from the window to the page first, since the picture can be scaled and have empty
 * margins. The state is asked for anew at each event and each step of a glide, so scrolling ends
 * as soon as the session closes or the turn passes on.
 */
import { pointUnder, shownScale } from '#browser/workspace/page-picture'
import { command } from '#browser/workspace/send'
import type { WorkspaceState } from '#browser/workspace/state'
import { wireKeys } from '#browser/workspace/typing'
import { byId } from '#kit/page'
import { onPresses } from '#kit/presses'

/** So many pixels still are a tap. */
const slack = 8
/** What a flick loses with each step, and how slow it is when it ends, in pixels for each millisecond. */
const glide = { step: 50, keeps: 0.8, until: 0.06 }

/** Taps, the wheel and the finger on the picture of the page. */
export function wirePage(now: () => WorkspaceState | null): void {
  const picture = byId('bwSnapshot')
  const keys = wireKeys(() => isUsers(now()))
  let gliding: ReturnType<typeof setInterval> | undefined
  const stop = () => clearInterval(gliding)

  const scroll = (at: { x: number; y: number }, right: number, down: number) => {
    const state = now()
    const place = state && pointUnder(at, state)
    if (!place) return
    const scale = shownScale(state)
    // Across it is pixels of the page, down a share of its height. At a scale of 0.5 and a shotH
    // of 800, 100 pixels down become 200 in the page, sent as 0.25.
    command('viewport-pan', { ...place, dx: right / scale, dyFrac: down / scale / state.shotH })
  }

  onPresses(picture, (first) => {
    stop()
    const state = now()
    if (!state?.hasLiveSession) return null
    const from = { x: first.clientX, y: first.clientY }
    let [right, down, speed, time] = [0, 0, 0, 0]
    return {
      slack,
      move(trail) {
        if (!trail.hasMoved || first.pointerType === 'mouse' || !isUsers(now())) return
        // Last position minus the new one: a finger that goes up by 30 gives +30, which scrolls
        // down.
        const [x, y] = [right - trail.right, down - trail.down]
        speed = trail.time > time ? y / (trail.time - time) : speed
        ;[right, down, time] = [trail.right, trail.down, trail.time]
        scroll(from, x, y)
      },
      end(trail) {
        if (!trail.hasMoved) return tap(trail)
        // A finger that rested for more than 80 ms before it was lifted has stopped the page
        // itself, so nothing glides.
        if (first.pointerType === 'mouse' || trail.time - time > 80) return
        // From a speed of 1 the first step scrolls 0.8 × 50 = 40 pixels. The 13th falls to about
        // 0.055, below the limit, and ends it.
        gliding = setInterval(() => {
          speed *= glide.keeps
          if (Math.abs(speed) < glide.until || !isUsers(now())) return stop()
          scroll(from, 0, speed * glide.step)
        }, glide.step)
      },
    }
  })

  function tap(at: { x: number; y: number }): void {
    const state = now()
    const place = state && pointUnder(at, state)
    if (!place) return
    if (!isUsers(state)) {
      command('viewport-refused')
      return
    }
    keys.follow(at)
    if (state.pointerOn) command('viewport-click', { fx: place.x / state.shotW, fy: place.y / state.shotH })
  }

  // Else it would take the focus from whoever is typing.
  picture.addEventListener('mousedown', (event) => event.preventDefault())
  picture.addEventListener(
    'wheel',
    (event) => {
      // Comes before the question of whose turn it is, so the app around the picture never scrolls
      // instead. It needs the listener to be non-passive.
      event.preventDefault()
      if (!isUsers(now())) return
      // Firefox counts in lines.
      const unit = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? 20 : 1
      // Shift turns a plain wheel sideways. Where the browser has already done so, deltaX is set
      // and nothing is swapped.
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
    // Cleared before the height is looked at: a place that gets hidden within the 200 ms sends no
    // size.
    clearTimeout(resizing)
    if (entry!.contentRect.height > 0) resizing = setTimeout(() => command('viewport-size'), 200)
  }).observe(byId('bwViewport'))
}

function isUsers(state: WorkspaceState | null): boolean {
  return Boolean(state?.hasLiveSession && state.owner === 'user' && !state.inputLocked)
}
