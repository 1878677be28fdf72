import { readDevice, writeDevice } from '#core/device-store'
import { hash76 } from '#rules/hash'
import { isRecord, listOf } from '#rules/record'

/**
 * Most browsers run a page within a page and the one around it in turn. So a loop without an end in a widget holds up all of Vexora, and would do so again
 * each time that its chat is opened. What has begun and was never seen to go on is opened by its user alone.
 */
const name = 'vexora_frames_begun'
/** In milliseconds. A page that is merely closed meanwhile takes its own note back. */
const beginsFor = 10_000
/** Another tab may just be opening the same chat. */
const elsewhereFor = 2000
const most = 20

const begun = () =>
  readDevice(name, listOf).flatMap((one) => (isRecord(one) ? { print: String(one.print), at: Number(one.at) } : []))

const ofThisPage = new Set<string>()
// Whoever hears of that goes on. A phone may end the page later, and says nothing then.
for (const sign of ['pagehide', 'visibilitychange'])
  globalThis.addEventListener?.(sign, () => forget(ofThisPage), { capture: true })

/** Whoever has begun it and can still ask goes on, as when its chat is left and opened again. */
export function hasStoodStill(page: string): boolean {
  const print = hash76(page)
  return !ofThisPage.has(print) && begun().some((one) => one.print === print && one.at < Date.now() - elsewhereFor)
}

export function noteBegin(page: string): void {
  const print = hash76(page)
  ofThisPage.add(print)
  const others = begun().filter((one) => one.print !== print)
  writeDevice(name, [...others, { print, at: Date.now() }].slice(-most))
  setTimeout(() => forget(new Set([print])), beginsFor)
}

function forget(prints: ReadonlySet<string>): void {
  if (prints.size === 0) return
  const left = begun().filter(({ print }) => !prints.has(print))
  for (const print of prints) ofThisPage.delete(print)
  writeDevice(name, left)
}

/** A frame that isn't shown can take nothing, and goes on as it was. */
export function layAside(frame: HTMLElement, words: string, back: () => void = () => {}): void {
  const button = document.createElement('button')
  button.className = 'button laid-aside'
  button.textContent = words
  button.onclick = () => {
    frame.style.display = ''
    button.remove()
    back()
  }
  frame.style.display = 'none'
  frame.before(button)
}
