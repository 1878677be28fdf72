import type { Chat } from '#core/records'
import { repliesIn } from '#files/replies'

/** What the user reads when a change ends before there is a file. */
export class Refusal extends Error {
  override name = 'Refusal'
}

export const unchanged = (chat: Chat, name: string): Refusal => new Refusal(repliesIn(chat).stayed(name))
