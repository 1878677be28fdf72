/*
 * Opens a sheet with the last request recorded for a chat: the system prompt, then the latest
 * messages. Texts pass through `masked` on their way into the markup. A chat without a record gets
 * a hint instead.
 */
import './show-last-request.late.css'
import { openSheet132 } from '#kit/dialogs'
import { html, type Markup } from '#kit/markup'
import { lastSent } from '#models/last-request'
import { stripSecrets132 } from '#rules/safety/redact'
import { cut } from '#rules/text'

/**
 * The most that is shown of one text, applied after its secrets are hidden.
 */
const longest = { system: 8000, message: 4000 }
const mostMessages = 20

/** Shows the last request to a model that was made for the chat. */
export function showSent132(chatId: string): void {
  openSheet132('What I sent', html`<div class="sent">${viewOf(chatId)}</div>`)
}

function viewOf(chatId: string): Markup {
  const sent = lastSent.get(chatId)
  if (!sent) {
    return html`<p>Nothing sent from this chat yet in this session. Send a message and it will show here.</p>`
  }
  // The question stands last, so it's the first ones that are left out.
  const messages = sent.messages.slice(-mostMessages)
  // With 30 recorded messages, 20 are shown and 10 are missing; with 20 or fewer, this is 0 and
  // the note stays away.
  const missing = sent.messages.length - messages.length
  return html`
    <p>The last request this chat sent — the system prompt first, then the messages. Secrets are hidden.</p>
    <h3>System prompt</h3>
    <pre>${masked(sent.system, longest.system) || '(none)'}</pre>
    <h3>Messages</h3>
    ${messages.length === 0 && html`<p>(no messages)</p>`}
    ${missing > 0 && html`<p>${missing === 1 ? 'One earlier message was' : `${missing} earlier messages were`} sent as well.</p>`}
    ${messages.map(({ role, content }) => html`<h4>${role || 'message'}</h4><pre>${masked(content, longest.message)}</pre>`)}`
}

function masked(text: string, most: number): string {
  // The order matters: cut first, a secret that crosses the limit would lose its end, and what is
  // left of it might no longer be recognised.
  return cut(stripSecrets132(text), most)
}
