import { literal } from '#rules/language/literal'
import { listOf, recordOf } from '#rules/record'
import { cut, oneLine, textOf } from '#rules/text'
import { dayText, partsIn, twoDigits } from '#rules/time/calendar'

/** A mail as the server has found it. Everything in it was written by others. */
export interface Mail {
  id: string
  threadId: string
  subject: string
  from: string
  to: string
  cc: string
  /** Where answers are wanted, when that isn't the sender. */
  replyTo: string
  /** As the sender's clock showed it. */
  date: string
  /** The same moment, in milliseconds since 1970; 0 when nobody knows. */
  at: number
  isUnread: boolean
  snippet: string
  body: string
  attachments: string[]
  /** By which mails name each other. */
  messageId: string
  references: string
  /** In which of the user's accounts it lies, when it isn't the usual one. */
  account?: string
}

export interface Person {
  name: string
  address: string
}

export function mailsIn(messages: unknown, account?: string): Mail[] {
  return listOf(messages).map((message) => {
    const { at, isUnread, attachments, ...fields } = recordOf(message)
    const text = (name: string) => textOf(fields[name])
    return {
      ...{ id: text('id'), threadId: text('threadId'), subject: oneLine(text('subject')), from: text('from') },
      ...{ to: text('to'), cc: text('cc'), replyTo: text('replyTo'), date: text('date'), snippet: text('snippet') },
      ...{ body: text('body'), messageId: text('messageId'), references: text('references') },
      at: Number(at) || Date.parse(text('date')) || 0,
      isUnread: isUnread === true,
      attachments: listOf(attachments).map((file) => textOf(recordOf(file).name)),
      ...(account && { account }),
    }
  })
}

/** `Ann Lee <ann@lake.example>, ben@lake.example`. Whatever has no address is left out. */
export function peopleIn(text: string): Person[] {
  const found = text.matchAll(
    /(?:"((?:\\.|[^"\\])*)"|([^<>",;]*?))\s*<([^\s<>@]+@[^\s<>@]+)>|([^\s<>",;@]+@[^\s<>",;@]+\.[^\s<>",;@]+)/g,
  )
  return [...found].map(([, quoted, plain = '', inside, alone = '']) => ({
    name: oneLine(quoted?.replace(/\\(.)/g, '$1') ?? plain),
    address: (inside ?? alone).replace(/[.)]+$/, ''),
  }))
}

export const nameOf = ({ name, address }: Person): string => name || address

const senderOf = ({ from }: Mail) => {
  const [person] = peopleIn(from)
  return person ? nameOf(person) : oneLine(from) || 'Somebody'
}

/** What stands beside the words of a mail, in the reader's language. */
export interface MailLabels {
  noSubject: string
  unread: string
  files(count: number): string
  attached(names: string): string
}

const english: MailLabels = {
  noSubject: 'No subject',
  unread: 'unread',
  files: (count) => `${count} ${count === 1 ? 'file' : 'files'}`,
  attached: (names) => `Attached: ${names}`,
}

/** The hour for today, else the day. */
export function whenWord(at: number, now: number, zone: string, locale: string = 'en-GB'): string {
  if (!at) return ''
  const [then, today] = [partsIn(at, zone), partsIn(now, zone)]
  if (dayText(then) === dayText(today)) return `${twoDigits(then.h)}:${twoDigits(then.mi)}`
  const form = new Intl.DateTimeFormat(locale, {
    timeZone: zone,
    day: 'numeric',
    month: 'short',
    ...(then.y !== today.y && { year: 'numeric' as const }),
  })
  return form.format(at)
}

/** As a row of a numbered list: who, when and what about, with its beginning below. */
export function mailRow(
  mail: Mail,
  place: number,
  now: number,
  zone: string,
  allUnread: boolean = false,
  words = english,
): string {
  const { subject, at, isUnread, attachments, snippet, body } = mail
  const files = attachments.length
  const about = [
    literal(senderOf(mail)),
    whenWord(at, now, zone),
    isUnread && !allUnread && words.unread,
    files > 0 && words.files(files),
  ]
  const start = literal(cut(oneLine(snippet || body), 140))
  const head = `${place}. **${literal(cut(subject, 120)) || words.noSubject}** — ${about.filter(Boolean).join(' · ')}`
  return start ? `${head}\n   ${start}` : head
}

const longestShown = 6000

/** The whole mail to be read, without what it quotes. */
export function mailText(mail: Mail, now: number, zone: string, words = english): string {
  const { subject, at, attachments, snippet } = mail
  const about = [literal(mail.from), whenWord(at, now, zone)].filter(Boolean).join(' · ')
  const files = attachments.length > 0 && words.attached(attachments.map(literal).join(', '))
  const own = withoutQuotes(mail.body) || snippet
  const shown = cut(own, longestShown).split('\n').map(asLine).join('\n')
  const head = [`**${literal(subject) || words.noSubject}**`, about, files].filter(Boolean).join('\n')
  return `${head}\n\n${shown}${own.length > longestShown ? '…' : ''}`
}

/** What would begin a heading, a list or a rule stays as it was written. */
const asLine = (line: string) =>
  literal(line)
    .replace(/^([#+=-])/, '\\$1')
    .replace(/^(\d+)([.)])/, '$1\\$2')

const quoteBegins =
  /^(?:On .{5,200} wrote:|Am .{5,200} schrieb .{1,200}:|El .{5,200} escribió:|Le .{5,200} a écrit :|在.{3,200}写道：|-{2,} ?(?:Original Message|Ursprüngliche Nachricht|Mensaje original|Forwarded message) ?-{2,})$/m

function withoutQuotes(body: string): string {
  const start = body.search(quoteBegins)
  const own = (start > 0 ? body.slice(0, start) : body).replace(/^>.*\n?/gm, '').trim()
  return own || body.trim()
}

/** What an answer carries of the mail that it answers. */
export function quoteReply126(body: string, from: string, date: string): string {
  const lines = textOf(body).split(/\r\n?|\n/)
  const who = from ? `${from} wrote:` : 'wrote:'
  const head = date ? `On ${date}${from ? ',' : ''} ${who}` : from ? who : 'Earlier:'
  return [head, ...lines.slice(0, 40).map((line) => `> ${line}`)].join('\n')
}

export function schedSendRefused126(): string {
  return 'I cannot schedule an email to send later yet — a scheduled send needs a confirmation I can store for it, and that lands in the next writes round. I can send it now if you say so, or hold the draft here until then.'
}
