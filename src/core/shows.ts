import { guard } from '#core/guard'
import type { Chat } from '#core/records'

/** The chats that have changed since the last painting; null when something else may have, too. */
export type Changed = ReadonlySet<Chat> | null

const painters: ((changed: Changed) => unknown)[] = []
let changed: Set<Chat> | null = new Set()
let coming: ReturnType<typeof setTimeout> | undefined
/** In milliseconds. What has been put on the screen by hand, such as the user's own words, is seen before all else follows. */
const aFrame = 16

/**
 * What stands on the screen follows the state by itself: `paint` runs after each change, here or in another tab, at most
 * once a frame. So it looks first whether it is in view, and touches only what is different, as `renew`, `paintRows` and
 * `setText` do.
 */
export function shows(paint: (changed: Changed) => unknown): void {
  painters.push(paint)
}

/** Something that is shown has changed. `save()` says so too, so this is for what isn't saved. */
export function repaint(): void {
  changed = null
  coming ??= setTimeout(paintNow, aFrame)
}

/** This chat has changed, and nothing else. */
export function repaintChat(chat: Chat): void {
  changed?.add(chat)
  coming ??= setTimeout(paintNow, aFrame)
}

/** For whoever can't wait for the next frame. */
export function paintNow(): void {
  clearTimeout(coming)
  coming = undefined
  // Without a word of what has changed it may be anything.
  const since = changed?.size ? changed : null
  changed = new Set()
  for (const paint of painters) guard('Painting what has changed', () => paint(since), undefined)
}
