import * as personas from '#assistant/persona-pane'
import * as channel from '#chats/channel-screen'
import { html, type Markup } from '#kit/markup'

/** What holds in the chats of one space, then what holds everywhere. */
export function draw(): Markup[] {
  return [channel.draw(), html`<h2 class="screen-part">In all chats</h2>`, personas.draw()]
}

export const presses = { ...channel.presses, ...personas.presses }
