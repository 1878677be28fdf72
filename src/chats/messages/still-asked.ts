import { lastSaid } from '#chats/messages/latest-answer'
import type { Chat, Message } from '#core/records'
import { saysNo } from '#wishes/answers'

/**
 * The question of the app that nobody has answered yet, though other things were asked and answered in words since: "When?", and "at 6" three messages
 * later. It is gone once it was refused, and once an answer `closes` it.
 */
export function stillAsked(
  talk: Pick<Chat, 'messages'> | undefined,
  asks: (message: Message) => boolean,
  closes: (message: Message) => boolean = () => false,
): Message | undefined {
  const { messages = [] } = talk ?? {}
  let before = messages
  for (let between = 0; between <= mostBetween; between += 1) {
    const last = lastSaid({ messages: before })
    if (!last) return undefined
    const at = messages.indexOf(last)
    if (asks(last)) {
      const next = messages.slice(at + 1).find(({ role }) => role === 'user')
      const isOld = Date.now() - last.ts > longest || saysNo(next?.content ?? '')
      return between > 0 && isOld ? undefined : last
    }
    if (closes(last)) return undefined
    before = messages.slice(0, at)
  }
  return undefined
}
const mostBetween = 8
const longest = 12 * 3_600_000
