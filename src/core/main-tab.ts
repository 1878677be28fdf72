import { guard } from '#core/guard'

/**
 * Several tabs may be open, but what an earlier page left behind is resumed, and what runs by the clock is done,
 * in one of them: the tab that holds this lock. Another one takes over when it closes.
 */
const lock = 'vexora-main'

let isMain = false
const waiting: (() => void)[] = []

/** Settles once it is known whether this tab is the main one now. */
export async function claimMainTab(): Promise<void> {
  if (!navigator.locks) return becomeMain()
  const hold = () => {
    becomeMain()
    return new Promise<never>(() => {})
  }
  await new Promise<void>((known) => {
    const tryNow = navigator.locks.request(lock, { ifAvailable: true }, (granted) => {
      known()
      return granted ? hold() : undefined
    })
    void tryNow
      .then(() => navigator.locks.request(lock, hold))
      .catch(() => {
        becomeMain()
        known()
      })
  })
}

export function isMainTab(): boolean {
  return isMain
}

/** Runs once, as soon as this tab is the main one: at once, or when the other has closed. */
export function whenMainTab(work: () => void): void {
  if (isMain) guard('Work of the main tab', work, undefined)
  else waiting.push(work)
}

function becomeMain(): void {
  if (isMain) return
  isMain = true
  for (const work of waiting.splice(0)) guard('Work of the main tab', work, undefined)
}
