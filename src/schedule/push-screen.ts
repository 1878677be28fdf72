/*
 * Draws the settings block for push notifications and carries out the press on its button. An
 * obstacle puts its remedy in place of the note and takes the button away. Progress and failure
 * pass from the press to the next drawing through one shared word, so a repaint has to follow each
 * change of it.
 */
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { html, type Markup } from '#kit/markup'
import { isPushOn, pushObstacle, pushSubscribe153, pushUnsubscribe153 } from '#schedule/push'

const working = 'Working…'

/** What the button says instead of its name: that it's at work, or that it didn't work. */
let word = ''

export function drawPush(): Markup {
  const obstacle = pushObstacle()
  const isOn = isPushOn()
  const button = word || (isOn ? 'Turn off push notifications' : 'Turn on push notifications')
  const note = isOn
    ? 'Push is on — reminders, and answers to what you asked in the background, reach this device while the app is closed.'
    : 'Turn push on to get reminders, and answers to what you asked in the background, while the app is closed.'
  return html`<section class="setting-group" id="pushBlock153">
    <h2>Push notifications — ${obstacle?.isForGood ? 'Not supported on this device' : isOn ? 'On' : 'Off'}</h2>
    <div class="setting-form"><p class="setting-note">${obstacle?.remedy ?? note}</p>
    ${!obstacle && html`<div class="setting-buttons"><button type="button" class="button"data-press="togglePush" ${word === working && html`disabled`}>${button}</button></div>`}</div>
  </section>`
}

async function togglePush(): Promise<void> {
  // Kept from before the wait, because turning off clears the flag even when it fails, and the
  // message would then name the wrong direction.
  const wasOn = isPushOn()
  word = working
  repaint()
  const { ok } = wasOn ? await pushUnsubscribe153() : await pushSubscribe153()
  word = ok ? '' : `Could not turn ${wasOn ? 'off' : 'on'} push notifications — try again.`
  repaint()
}

export const pushPresses = { togglePush }

/** What was decided in a notification is carried out. */
export function openedPush(): void {
  void late.pushDecisionsPickup153?.().catch(() => undefined)
}

export function closedPush(): void {
  // A failure is forgotten on closing, but work still under way keeps its word, so the button
  // stays disabled until togglePush ends.
  if (word !== working) word = ''
}
