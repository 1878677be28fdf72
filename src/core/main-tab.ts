import { guard } from '#core/guard'

/**
 * Several tabs may be open, but what an earlier page left behind is resumed, and what runs by the clock is done,
 * in one of them: the tab that holds this lock. Another one takes over when it closes.
 */
const lock = 'vexora-main'

let isMain = false
/** Without a reference the browser might close it. */
const held: IDBDatabase[] = []
const waiting: (() => void)[] = []
let catchUp: () => Promise<unknown> = async () => undefined

/** What a tab does first when it takes over from another one. */
export function beforeTakingOver(work: () => Promise<unknown>): void {
  catchUp = work
}

/** Settles once it is known whether this tab is the main one now. */
export async function claimMainTab(): Promise<void> {
  if (isMain) return
  if (!navigator.locks) return claimByDatabase().catch(becomeMain)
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

/** In milliseconds: an answer may have to wait for other tabs that ask the same. */
const patience = 1000

/**
 * Over plain http there are no locks. There whoever has made this database, and holds it open, is the main tab: its
 * deletion by the next one waits until that tab is gone, however it ended.
 */
function claimByDatabase(): Promise<void> {
  return new Promise((known, failed) => {
    const claim = () => {
      let isMade = false
      const opening = indexedDB.open(lock)
      opening.onerror = () => failed(opening.error)
      opening.onupgradeneeded = () => {
        isMade = true
      }
      opening.onsuccess = () => {
        if (isMade) {
          held.push(opening.result)
          becomeMain()
          return known()
        }
        opening.result.close()
        const freeing = indexedDB.deleteDatabase(lock)
        freeing.onblocked = () => known()
        freeing.onsuccess = claim
      }
    }
    setTimeout(known, patience)
    claim()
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
  if (waiting.length === 0) return
  void guard('Catching up with the last main tab', catchUp, undefined).then(() => {
    for (const work of waiting.splice(0)) guard('Work of the main tab', work, undefined)
  })
}
