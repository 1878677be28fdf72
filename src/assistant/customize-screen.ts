import * as personas from '#assistant/persona-pane'
import * as channel from '#chats/lists/space-screen'
import { html, type Markup } from '#kit/markup'
import * as identity from '#memory/facts/identity-screen'

/** What holds everywhere, then what holds in the chats of one space alone. */
export function draw(): Markup[] {
  return [
    personas.drawTone(),
    identity.draw(),
    personas.draw(),
    html`<h2 class="screen-part">Only in some chats</h2>`,
    channel.draw(),
  ]
}

export const presses = { ...channel.presses, ...personas.presses, ...identity.presses }

export const { opened } = channel

export function closed(): void {
  identity.closed()
  channel.closed()
}
