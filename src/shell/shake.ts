/*
 * Listens to the phone's motion and puts the beginning of a bug report into the composer after two
 * strong readings close together.
 */
import { addToComposer, typedText } from '#chats/writing/composer'

/** In m/s², gravity included. */
const strong = 25
const together = 1500
const report = 'Bug report: something went wrong — '

let last = Number.NEGATIVE_INFINITY
let count = 0

/** Whoever shakes the phone begins a report. Nothing is sent. */
export function wireShake105(): void {
  window.addEventListener('devicemotion', ({ accelerationIncludingGravity: reading }) => {
    const { x, y, z } = reading ?? {}
    if (Math.hypot(x ?? 0, y ?? 0, z ?? 0) < strong) return
    const now = Date.now()
    // Strong readings at 0 and 1000 ms make two; at 0 and 1600 ms the second begins a new count.
    count = now - last > together ? 1 : count + 1
    last = now
    if (count < 2) return
    count = 0
    beginReport()
  })
}

function beginReport(): void {
  // A report already begun isn't begun twice.
  if (!typedText().includes('Bug report:')) addToComposer(report, 'typed', '\n\n')
}
