import { openChat } from '#core/state'
import { kitSays } from '#kit/says'

/** In milliseconds: a screen reader hears of what comes into a place that it knows already, and takes it up then. */
const untilKnown = 100
const untilTaken = 5000

let place: HTMLElement | undefined

/** Tells those who hear the page in place of seeing it what is new on it. */
export function announce(text: string, language: string): void {
  if (!place?.isConnected) place = newPlace()
  const [there, line] = [place, document.createElement('p')]
  line.lang = language
  line.textContent = text
  setTimeout(() => there.append(line), untilKnown)
  setTimeout(() => line.remove(), untilKnown + untilTaken)
}

/** Closed, so that no search, selection or copy meets words a second time that stand on the page already. */
function newPlace(): HTMLElement {
  const host = document.createElement('div')
  host.className = 'visually-hidden'
  const live = document.createElement('div')
  live.setAttribute('aria-live', 'polite')
  host.attachShadow({ mode: 'closed' }).append(live)
  document.body.append(host)
  return live
}

/** The text on a button says it too briefly. */
export function tellCopied(isCopied: boolean): void {
  const says = kitSays(openChat())
  announce(says(isCopied ? 'copied' : 'notCopied'), says.tongue)
}
