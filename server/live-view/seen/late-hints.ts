/**
 * Runs in each page before its own scripts. Many a control says what it does in a hint that comes only once the mouse has rested there for a while, or one has
 * read on to it: as one comes, the page sets a clock. However long a busy computer takes for that, it is known by what has set it: none that was set before.
 */
export function noteClocks(): void {
  const most = 1500
  const { performance, setTimeout: after, queueMicrotask: next } = globalThis
  /** Somebody has come there, and hasn't pressed anything yet. */
  let isThere = false
  /** What goes on all the time is just going on. */
  let isOwn = false
  let until = 0
  const note = (kinds: readonly string[], isComing: boolean) => {
    const hear = () => {
      isThere = isComing
    }
    for (const kind of kinds) addEventListener(kind, hear, { capture: true, passive: true })
  }
  note(['pointerover', 'pointermove', 'mouseover', 'mousemove', 'scroll'], true)
  note(['pointerdown', 'mousedown', 'keydown'], false)
  Reflect.defineProperty(globalThis, 'vexoraHintsUntil', { get: () => until })
  const asOwn = (work: (...given: unknown[]) => unknown) =>
    function (this: unknown, ...given: unknown[]) {
      isOwn = true
      try {
        return Reflect.apply(work, this, given)
      } finally {
        // Behind what only waits for this clock.
        next(() => {
          isOwn = false
        })
      }
    }
  globalThis.setTimeout = new Proxy(after, {
    apply(work, page, [what, delay, ...given]) {
      const ms = Number(delay) || 0
      const isHint = isThere && !isOwn
      if (isHint && ms <= most) until = Math.max(until, performance.now() + ms)
      return Reflect.apply(work, page, [isHint || typeof what !== 'function' ? what : asOwn(what), delay, ...given])
    },
  })
}

/** Runs in the page: so many milliseconds are left until all has come up there that somebody has called by coming, be it by a style. */
export function untilHinted(): number {
  const most = 1500
  const { vexoraHintsUntil = 0 } = globalThis as { vexoraHintsUntil?: number }
  const turning = document.getAnimations().flatMap((one) => {
    const left = Number(one.effect?.getComputedTiming().endTime) - Number(one.currentTime)
    return left <= most ? left : []
  })
  const left = Math.max(vexoraHintsUntil - performance.now(), ...turning)
  // It has to be drawn as well.
  return left > 0 ? Math.min(left, most) + 50 : 0
}
