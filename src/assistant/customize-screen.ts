import * as personas from '#assistant/persona-pane'
import * as channel from '#chats/channel-screen'
import type { Markup } from '#kit/markup'

/** What holds in the chats of one space, then what holds everywhere. */
export function draw(): Markup[] {
  return [channel.draw(), personas.draw()]
}

export const presses = { ...channel.presses, ...personas.presses }
