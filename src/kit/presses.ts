/** How far a press has come since it began. */
export interface Trail {
  /** Where it is, in the window. */
  x: number
  y: number
  right: number
  down: number
  /** In milliseconds, by the clock of the screen: a busy page hears late of what a finger does. */
  time: number
  hasMoved: boolean
}

/** What becomes of one press. */
export interface Gesture {
  /** A press that stays within so many pixels is one that rests. */
  slack?: number
  /** A press that rests for so long ends with this, and the click that follows it means nothing more. */
  hold?: { after: number; act(): void }
  move?(trail: Trail): void
  end?(trail: Trail): void
  /** The browser has taken it for something of its own, as for scrolling. */
  cancel?(): void
}

/**
 * Follows each press of a finger, a pen or the main button of a mouse. `begin` says what it may become; nothing, and it
 * is left alone. A second finger ends it.
 */
export function onPresses(
  root: HTMLElement | Document,
  begin: (event: PointerEvent) => Gesture | null | undefined,
): void {
  let end: (() => void) | undefined
  root.addEventListener('pointerdown', (event) => {
    end?.()
    const first = event as PointerEvent
    const gesture = first.isPrimary === false || first.button > 0 ? null : begin(first)
    end = gesture ? follow(first, gesture) : undefined
  })
}

/** The answer gives the press up. */
function follow(first: PointerEvent, { slack = 10, hold, move, end, cancel }: Gesture): () => void {
  const start = first.timeStamp
  const listening = new AbortController()
  const { signal } = listening
  let hasMoved = false

  const trailOf = ({ clientX: x, clientY: y, timeStamp }: PointerEvent): Trail => {
    const [right, down] = [x - first.clientX, y - first.clientY]
    hasMoved ||= Math.abs(right) > slack || Math.abs(down) > slack
    return { x, y, right, down, time: timeStamp - start, hasMoved }
  }
  const stop = () => {
    clearTimeout(timer)
    listening.abort()
  }
  const giveUp = () => {
    if (signal.aborted) return
    stop()
    cancel?.()
  }
  const rest = () => {
    stop()
    swallowClick()
    hold?.act()
  }
  const timer = hold && setTimeout(rest, hold.after)

  const listen = (type: string, act: (event: PointerEvent) => void) =>
    document.addEventListener(type, (event) => act(event as PointerEvent), { signal, passive: true })
  listen('pointermove', (event) => {
    const trail = trailOf(event)
    if (trail.hasMoved) clearTimeout(timer)
    move?.(trail)
  })
  listen('pointerup', (event) => {
    const trail = trailOf(event)
    // The timer comes late where the page has been busy.
    if (hold && !trail.hasMoved && trail.time >= hold.after) return rest()
    stop()
    end?.(trail)
  })
  listen('pointercancel', giveUp)
  return giveUp
}

/** The click that follows means nothing more. Not every device sends one, so the next press ends the wait for it. */
export function swallowClick(): void {
  const waiting = new AbortController()
  const { signal } = waiting
  const options = { capture: true, once: true, signal }
  window.addEventListener('click', (event) => event.stopImmediatePropagation(), options)
  window.addEventListener('pointerdown', () => waiting.abort(), options)
}
