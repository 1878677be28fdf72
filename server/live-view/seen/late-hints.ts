/**
 * Runs in each page before its own scripts. Many a control says what it does in a hint that comes only once the mouse has rested there for a while: as the mouse
 * comes, the page sets a clock.
 */
export function noteClocks(): void {
  const most = 1500
  const { performance, setTimeout: after } = globalThis
  let cameAt = Number.NEGATIVE_INFINITY
  let until = 0
  const come = () => {
    cameAt = performance.now()
  }
  for (const kind of ['pointerover', 'pointermove', 'mouseover', 'mousemove'])
    addEventListener(kind, come, { capture: true, passive: true })
  Reflect.defineProperty(globalThis, 'vexoraHintsUntil', { get: () => until })
  // The kits of pages draw a part anew before they set it.
  const isOfMouse = (now: number) => now - cameAt < 50
  globalThis.setTimeout = new Proxy(after, {
    apply(work, page, given) {
      const [now, ms] = [performance.now(), Number(given[1]) || 0]
      if (isOfMouse(now) && ms <= most) until = Math.max(until, now + ms)
      return Reflect.apply(work, page, given)
    },
  })
}

/** Runs in the page: so many milliseconds are left until all has come up there that the mouse has called, be it by a style. */
export function untilHinted(): number {
  const most = 1500
  const { vexoraHintsUntil = 0 } = globalThis as { vexoraHintsUntil?: number }
  const turning = document.getAnimations().flatMap((one) => {
    const left = Number(one.effect?.getComputedTiming().endTime) - Number(one.currentTime)
    return one instanceof CSSTransition && left <= most ? left : []
  })
  const left = Math.max(vexoraHintsUntil - performance.now(), ...turning)
  // It has to be drawn as well.
  return left > 0 ? Math.min(left, most) + 50 : 0
}
