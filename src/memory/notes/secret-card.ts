import { addPieces, addPresses } from '#chats/messages/row-parts'
import { state } from '#core/state'
import { copyText } from '#kit/clipboard'
import { html } from '#kit/markup'
import { sayFor } from '#kit/say-for'

declare module '#core/records' {
  interface Message {
    /** A note with a password or a code that the user has asked for. No text of the chat holds it. */
    shownNote?: string
  }
}

const textOf = (id: string | undefined) => state.notes74.find((note) => note.id === id && !note.trashed)?.text

addPieces({
  'secret-note': ({ shownNote }) => {
    const text = shownNote && textOf(shownNote)
    if (!shownNote) return null
    if (!text) return html`<p class="card-note">This note isn't there any more.</p>`
    return html`<div class="card password"><code dir="auto">${text}</code><button type="button" class="button quiet" data-copy-note="${shownNote}">Copy</button></div>`
  },
})

addPresses({
  'data-copy-note': async ({ value, element }) => {
    if (await copyText(textOf(value))) sayFor(element, 'Copied', 1500)
  },
})
