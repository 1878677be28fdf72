/*
 * Draws the privacy text of the settings. All of it is fixed wording except one paragraph, which
 * is picked from the relay's `cfg.historySync` at the moment of drawing. A change of that setting
 * therefore shows here when the screen is drawn again, not by itself.
 */
import { html, type Markup } from '#kit/markup'
import { state as relay } from '#relay/nodes'

/** Whether the server keeps a copy is up to whoever runs it, so it is stated here and not set. */
export function draw(): Markup {
  // A missing `historySync` counts as off, like any other falsy value. `cfg` itself has to be
  // there, or this read throws.
  const kept = relay.cfg.historySync
    ? 'History sync is on — copies of your chats, and of the notes, goals and tasks beside them, sync to the server so they follow you to your other devices. They are stored under that same random id, never under a name or email.'
    : 'History sync is off — no copy of your chats is kept on the server unless you share one. What you send is passed on to be answered.'
  return html`
    <div class="reading">
      <h2>On this device</h2>
      <p>Your chats, your files and what Vexora remembers are kept in this browser. There is no account: the device is known by a random id.</p>
      <h2>On the server</h2>
      <p id="privacyHistorySync189">${kept}</p>
      <h2>At others</h2>
      <p>The model that answers gets your message, and as much of the chat and of your memory as the answer needs. A service that you have connected learns what you ask of it.</p>
      <h2>Nothing to be kept?</h2>
      <p>A temporary chat is neither saved nor learnt from. “Reset Vexora” removes everything from this device, and the copies on the server.</p>
    </div>`
}
