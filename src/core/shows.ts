import { guard } from '#core/guard'

const painters: (() => unknown)[] = []
let isAsked = false

/**
 * What stands on the screen follows the state by itself: `paint` runs after each change, here or in another tab, at most
 * once a frame. So it looks first whether it is in view, and touches only what is different, as `renew` and `paintRows`
 * do.
 */
export function shows(paint: () => unknown): void {
  painters.push(paint)
}

/** Something that is shown has changed. `save()` says so too, so this is for what isn't saved. */
export function repaint(): void {
  if (isAsked) return
  isAsked = true
  requestAnimationFrame(paintAsked)
  // No frame comes while the page is hidden, and its title is seen all the same.
  setTimeout(paintAsked, 100)
}

function paintAsked(): void {
  if (isAsked) paintNow()
}

/** For whoever can't wait for the next frame. */
export function paintNow(): void {
  isAsked = false
  for (const paint of painters) guard('Painting what has changed', paint, undefined)
}
