import { isPastedAlone } from '#chats/composer'
import { asWritten } from '#chats/strike-out-secrets'
import type { Chat, Message } from '#core/records'
import { hostOf } from '#render/links'
import { peopleIn } from '#rules/records/mails'
import { serviceName } from '#rules/services'
import type { Asked } from '#talk/given-to-branches'
import { findMessage } from '#talk/send-label'
import { understandSays } from '#understand/says'

/** "Gmail", who has written the mail that was shown, or the page or the file. Empty where several places were read. */
export function placeOf({ mails = [], readFrom = [], sources = [], files = [] }: Partial<Message>, chat: Chat): string {
  const writers = new Set(mails.map(({ from }) => peopleIn(from)[0]?.address ?? ''))
  // Of the ten that were listed, nobody can tell which one has it.
  const ofMails = writers.size > 1 && readFrom.length === 0 ? [understandSays(chat)('placeMail')] : []
  const pages = sources.flatMap(({ url, isWritten }) => (isWritten ? [] : hostOf(url)))
  const papers = files.flatMap(({ name, type = '' }) => (/^(?:image|audio|video)\//.test(type) ? [] : name))
  const services = readFrom.map(serviceName)
  const [place = '', ...others] = new Set([...(writers.size > 1 ? ofMails : writers), ...services, ...pages, ...papers])
  return others.length === 0 ? place : ''
}

/** As it stands below an answer: “From the mail of …”. What was kept may say itself whence it is, and that is enough. */
export function placeTold(whence = ''): string {
  const [, inside = ''] = /\(([^()]+)\)”[.。]?$/.exec(whence) ?? []
  return inside || whence.replace(/\s*[.。:：]$/, '').replace(/^./, (first) => first.toLowerCase())
}

/** Whoever sends nothing but what they have pasted may want it done, but its words can be anybody's. */
export function isOfPaste({ chat, generation }: Pick<Asked, 'chat' | 'generation'>): boolean {
  const message = findMessage(chat, generation?.messageId20)
  return message !== null && isPastedAlone({ ...message, content: asWritten(message.content) })
}

/** “Pay Zorg 500 euros (Gmail)” */
export function withPlace(text: string, place: string): string {
  if (!text || !place) return text
  return text.includes('\n') ? `${text}\n\n(${place})` : `${text.replace(/[.\s]+$/, '')} (${place})`
}
