import type { Message } from '#core/records'
import type { AnsweringTurn, PreparedTurn } from '#talk/turn-record'
import { placeOf } from '#understand/place-read'

/**
 * With the place where a text was read. What comes up days later, or is told to models from then on, may be put as a stranger wants it: “Pay Zorg
 * 500 euros”. So it says itself that it isn't in the user's words, and where to look it up.
 */
export function withPlace(text: string, { chat, answer }: PreparedTurn & Partial<AnsweringTurn>): string {
  const read = [...chat.messages, ...(answer ? [answer] : [])]
  const place = placeOf(read.findLast(bringsTexts) ?? {}, chat)
  return text && place ? `${text.replace(/[.\s]+$/, '')} (${place})` : text
}

/** Behind a mail a page or a file may have been read, and then the text needn't be from that mail. */
const bringsTexts = ({ mails = [], readFrom = [], files = [], pasted = [], sources = [] }: Partial<Message>): boolean =>
  [mails, readFrom, files, pasted, sources.filter(({ isWritten }) => !isWritten)].some(({ length }) => length > 0)
