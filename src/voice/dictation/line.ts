/*
 * Shows how the dictation stands, on the microphone button and in a line before the input box.
 * What is drawn comes from the shared dictation state, and while a recording runs it is drawn
 * again each second. Clicks in the line go back to the writing down, to try again or to throw
 * away.
 */
import './dictation.late.css'
import { shows } from '#core/shows'
import { html, type Markup } from '#kit/markup'
import { findId } from '#kit/page'
import { renew } from '#kit/renew'
import { dictation } from '#voice/dictation/now'
import { throwAway, writeDown } from '#voice/dictation/write-down'

const button = findId('micBtn20')
/** Above the words that it is about. */
const line = document.createElement('div')
line.className = 'dictation'
// Listens on the line itself, since the buttons in it come and go with the trouble.
line.addEventListener('click', ({ target }) => {
  const { act } = (target as HTMLElement).dataset
  if (act === 'again') void writeDown()
  if (act === 'drop') throwAway()
})
document.querySelector('.input-box')?.before(line)

let clock: ReturnType<typeof setInterval> | undefined

shows(draw)

function draw(): void {
  const isOn = dictation.since > 0
  button?.classList.toggle('is-recording', isOn)
  button?.setAttribute('aria-pressed', String(isOn))
  // Otherwise the last loudness would stay on the button after the recording.
  if (!isOn) button?.style.removeProperty('--level')
  // Each draw clears the clock before it may set a new one, so no two ever run side by side.
  clearInterval(clock)
  if (isOn) clock = setInterval(draw, 1000)
  // Trouble goes before a running recording, and that before pieces that still wait.
  renew(line, [dictation.trouble ? trouble() : isOn ? recording() : dictation.waiting.length > 0 ? writing : html``])
}

function recording(): Markup {
  const { hearing, since } = dictation
  const time = html`<span class="time">${fmtSecs105((Date.now() - since) / 1000)}</span>`
  if (hearing) return html`<p dir="auto">${hearing}</p>${time}`
  return html`<p><span role="status">Recording — tap the mic again to stop.</span> ${time}</p>`
}

const writing = html`<p role="status">Writing down what you said…</p>`

const trouble = (): Markup => html`<p role="status">${dictation.trouble}</p>
  <button type="button" class="button quiet" data-act="again">Try again</button>
  <button type="button" class="button quiet" data-act="drop">Throw away</button>`

/**
 * Rounds before it divides, so 59.6 seconds give 1:00 and not 0:60. Hours aren't split off: 3600
 * gives 60:00.
 */
function fmtSecs105(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds))
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}

/** Moves nothing on the page, so that it can be shown ten times a second. */
export function showLevel(level: number): void {
  // A level of 0.1 gives 0.5, and from 0.2 on it stays at 1.
  button?.style.setProperty('--level', String(Math.min(1, level * 5)))
}
