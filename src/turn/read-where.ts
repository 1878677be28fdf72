import type { Chat, Message } from '#core/records'
import { hostOf } from '#render/links'
import { peopleIn } from '#rules/records/mails'
import { serviceName } from '#rules/services'
import type { AnsweringTurn, PreparedTurn } from '#talk/turn-record'
import { turnSays } from '#turn/says'

/** "Gmail", who has written the mail that was shown, or the page or the file. Empty where several places were read. */
export function placeOf({ mails = [], readFrom = [], sources = [], files = [] }: Partial<Message>, chat: Chat): string {
  const writers = new Set(mails.map(({ from }) => peopleIn(from)[0]?.address ?? ''))
  // Of the ten that were listed, nobody can tell which one has it.
  const ofMails = writers.size > 1 && readFrom.length === 0 ? [turnSays(chat)('placeMail')] : []
  const pages = sources.flatMap(({ url, isWritten }) => (isWritten ? [] : hostOf(url)))
  const papers = files.flatMap(({ name, type = '' }) => (/^(?:image|audio|video)\//.test(type) ? [] : name))
  const services = readFrom.map(serviceName)
  const [place = '', ...others] = new Set([...(writers.size > 1 ? ofMails : writers), ...services, ...pages, ...papers])
  return others.length === 0 ? place : ''
}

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
