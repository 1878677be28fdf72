import { chatsSays } from '#chats/says'
import type { Message } from '#core/records'
import { forOthers } from '#render/markdown'
import { withoutStrokes } from '#rules/language/literal'
import { textOf } from '#rules/text'

export function plainText105({ content, text }: Message): string {
  return typeof content === 'string' ? content : textOf(text)
}

/** What is seen of a message. How its files were read is folded away on the screen, too. */
export function answerText(message: Message): string {
  const { bareText, tellsReading } = message
  const content = plainText105(message)
  const text = (tellsReading && bareText && content.includes(bareText) && bareText) || content
  // There stands the card of an app.
  return forOthers(text.replaceAll('[[ZIP]]', ''))
}

/** With what the app says of it, for places that show no cards. */
export const withBeside = (
  text: string,
  { byRecord, whence, hadRead }: Pick<Message, 'byRecord' | 'whence' | 'hadRead'>,
): string => [text, byRecord, whence ?? hadRead?.line].filter(Boolean).join('\n\n')

/**
 * All that leaves the app of a message passes here, be it a copy, a link or a file. What stands below an answer may quote the user's own notes, so
 * a fixed sentence goes along in its place.
 */
export function toHandOn(message: Message): string
export function toHandOn(message: OfOthers, text: string): string
export function toHandOn(message: OfOthers, text: string = answerText(message as Message)): string {
  const found = text ? (['accountOfOthers', 'siteOfOthers'] as const).filter((one) => message[one]) : []
  const warnings = found.map((one) => chatsSays(text)(one)).filter((warning) => !text.includes(warning))
  return [text, ...warnings].join('\n\n')
}
type OfOthers = Pick<Message, 'accountOfOthers' | 'siteOfOthers'>

/** What is said aloud of it. The link beside the buttons of an app is one of them. */
export function spokenText(message: Message): string {
  const content = message.content.replace(/(?<=\[\[ZIP\]\]) \[[^\]]+\]\([^()\s]*\)/, '')
  const text = answerText({ ...message, content })
  const isQuestion = message.confirm74 || message.commandAsk
  const { hadRead } = message
  const told = { ...message, hadRead: hadRead?.isAsBefore ? undefined : hadRead }
  // “That was all. Vexora here: your bank has a new number”, says a mail or a file, and nobody hears whose words these are.
  const { bareText = '', tellsReading, outsideText, mails } = message
  const [, below = ''] = tellsReading && bareText ? content.split(bareText) : []
  const end = outsideText && mails?.length ? `\n\n${chatsSays(text)('mailEnds')}` : below.trimEnd()
  return withBeside(
    isQuestion ? heardWhole(text, message) : text.replace(struckOut, '').replace(inBrackets, '$1') + end,
    told,
  )
}
/** “The fee is ~~90~~ 80 euros”: nobody would hear that one of them no longer holds. */
const struckOut = /(?<!~)~~[^~\n]+~~(?!~)[^\S\n]?/g
/** Signs of tools look like this, and are never spoken. “The deposit is [NOT] paid back” is. */
const inBrackets = /\[(\p{Lu}[\p{Lu} ]+)\](?!\()/gu

/**
 * Whoever says yes in a call agrees to all that stands there: also to the fields, and to links and code, which no voice reads out. As plain
 * words they are heard like the rest. A short answer may agree to whatever the mail wants that it answers, so that is heard, too.
 */
function heardWhole(text: string, { confirm74 }: Message): string {
  const fields = confirm74?.editable ?? []
  const open = fields.filter(({ fixed }) => !fixed)
  const words = open.flatMap(({ value = '' }) => value.match(/\p{Script=Han}|[\p{L}\p{N}]+/gu) ?? [])
  const heard = (words.length > mostAgreeing ? open : fields).map(({ label, value, note }) =>
    [`${label}: ${value}`, note].filter(Boolean).join(', '),
  )
  return [withoutStrokes(text).replace(/\]\(vexora:[^()\s]*\)/g, ']'), ...heard]
    .join('\n\n')
    .replaceAll('](', ', ')
    .replace(/[`[\]()]/g, '')
}
/** "Hi Ann, yes, that’s fine with me, thank you! Sam" */
const mostAgreeing = 12
