import type { Chat } from '#core/records'
import { filesSays } from '#files/says'

/** What the user reads when a change ends before there is a file. */
export class Refusal extends Error {
  override name = 'Refusal'
}

export const unchanged = (chat: Chat, name: string): Refusal => new Refusal(filesSays(chat)('stayed', { name }))
