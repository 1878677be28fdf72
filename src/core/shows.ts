import { guard } from '#core/guard'

const painters: (() => unknown)[] = []
let coming: ReturnType<typeof setTimeout> | undefined
/** In milliseconds. What has been put on the screen by hand, such as the user's own words, is seen before all else follows. */
const aFrame = 16

/**
 * What stands on the screen follows the state by itself: `paint` runs after each change, here or in another tab, at most
 * once a frame. So it looks first whether it is in view, and touches only what is different, as `renew`, `paintRows` and
 * `setText` do.
 */
export function shows(paint: () => unknown): void {
  painters.push(paint)
}

/** Something that is shown has changed. `save()` says so too, so this is for what isn't saved. */
export function repaint(): void {
  coming ??= setTimeout(paintNow, aFrame)
}

/** For whoever can't wait for the next frame. */
export function paintNow(): void {
  clearTimeout(coming)
  coming = undefined
  for (const paint of painters) guard('Painting what has changed', paint, undefined)
}
