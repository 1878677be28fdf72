/** Whether the user would notice what this page tells. A page that is merely open on a desk somewhere reaches nobody. */

const stays = 5 * 60_000
const signs = ['pointerdown', 'pointermove', 'keydown', 'wheel', 'touchstart'] as const

/** Whoever has opened it is there. */
let touchedAt = Date.now()

export function watchForUser(): void {
  const note = () => {
    touchedAt = Date.now()
  }
  for (const sign of signs) window.addEventListener(sign, note, { capture: true, passive: true })
}

const untilRead = 5000

/** Something came by itself at this time, and nobody has been there since to read it. */
export function isUnread(at: number): boolean {
  return touchedAt < at + untilRead
}

export function isLookedAt(): boolean {
  return document.visibilityState === 'visible' && Date.now() - touchedAt < stays
}
