/** Whether the user would notice what this page tells. A page that is merely open on a desk somewhere reaches nobody. */

const stays = 5 * 60_000
/** A screen reader presses without a pointer, and who dictates types without keys. */
const signs = ['pointerdown', 'pointermove', 'keydown', 'wheel', 'touchstart', 'click', 'input'] as const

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

const pause = 1500
/** Whoever goes on and on holds it up by about half a minute. */
const mostPauses = 20

/** For work that nobody waits for and that stops the page for a moment: nobody has touched it for a while. */
export async function untilUserPauses(): Promise<void> {
  for (let pauses = 0; pauses < mostPauses; pauses += 1) {
    const left = touchedAt + pause - Date.now()
    if (left <= 0) return
    await new Promise((goOn) => setTimeout(goOn, left))
  }
}
