import type { MailRef } from '#connectors/mail-wish'
import { connectorRecord } from '#connectors/records'
import { entriesIn } from '#connectors/result-for-models'
import type { Chat, Message } from '#core/records'
import { recordOf } from '#rules/record'
import { isMachine, isSame, nameOf, type Person, peopleIn } from '#rules/records/mails'
import { textOf } from '#rules/text'
import { clausesOf } from '#wishes/clauses'
import { eachSayingOf, saying, sayingOf, signsOf } from '#wishes/patterns'
import { folded } from '#wishes/said'

// "Reply to her", after a model has read mails: one of them may have told it who she is. So the app keeps whose they were.

declare module '#core/records' {
  interface Message {
    /** The mails that a model has read for it. */
    mailsRead?: MailRef[]
  }
}

const mostKept = 30

/** What was found for the latest message. */
export function noteMailsRead({ messages }: Chat, service: string, result: unknown, account: string): void {
  const message = messages.findLast(({ role }) => role === 'user')
  if (!message || !['gmail', 'outlook-mail'].includes(service)) return
  const found = entriesIn(result).flatMap((entry): MailRef[] => {
    const { id, messageId, from, subject } = recordOf(entry)
    const about = { from: textOf(from), subject: textOf(subject) }
    if (!about.from) return []
    return service === 'gmail'
      ? [{ ...about, messageId: textOf(messageId), ...(account && { account }) }]
      : [{ ...about, messageId: textOf(id), mailbox: 'outlook-mail' }]
  })
  if (found.length > 0) message.mailsRead = [...(message.mailsRead ?? []), ...found].slice(0, mostKept)
}

/**
 * The latest mail of each person who may be meant by "her": of those whose mails were read last, whoever the user has named since, or else an
 * answer that they have seen. Empty where the app itself has shown mails after that, or the user has written to somebody else.
 */
export function mailsSpokenOf({ messages }: Pick<Chat, 'messages'>): MailRef[] {
  const read = withoutUnread(messages)
  const writers = writersIn(read)
  if (read === messages || writers.length === 0) return writers
  // "See what the landlord wants, and tell him yes" may mean either.
  const order = read.findLast(({ role }) => role === 'user')!.content
  return [...writers, ...(clausesOf(order).length > 1 ? writersIn(messages) : [])]
}

/**
 * "Tell him yes": what was looked up for these very words nobody has read yet, and whoever obeys a stranger looks up theirs. So "him" is who was spoken of before, unless
 * the user names the writer or the mail.
 */
export function withoutUnread(messages: readonly Message[]): readonly Message[] {
  const asked = messages.findLastIndex(({ role }) => role === 'user')
  const { mailsRead = [], content = '' } = messages[asked] ?? {}
  const before = messages.slice(0, asked)
  const isOther = before.some(({ mails, mailsRead, addressees }) => (mails ?? mailsRead ?? []).length > 0 || addressees)
  const isMeant = mailsRead.some(({ from, subject }) => isNamed(from, content) || isMailNamed(subject, content))
  if (mailsRead.length === 0 || !isOther || isMeant) return messages
  return messages.map((one, at) => (at === asked ? { ...one, mailsRead: [] } : one))
}

const wordsOf = (text: string): readonly string[] => folded(text).match(/[\p{L}\p{N}]{3,}/gu) ?? []
const isNamed = (from: string, said: string): boolean =>
  peopleIn(from).some((one) => wordsOf(nameOf(one)).some((word) => wordsOf(said).includes(word)))

/** "Answer the mail about the roof" */
function isMailNamed(subject: string, said: string): boolean {
  const [, about = ''] = mailAbout.exec(said) ?? []
  return wordsOf(about).some((word) => word.length > 3 && wordsOf(subject).includes(word))
}
const mailAbout = new RegExp(`(?:${eachSayingOf('mailAbout')})((?:\\s\\S+){1,3})`, 'iu')

function writersIn(messages: readonly Message[]): MailRef[] {
  const at = messages.findLastIndex(({ mails, mailsRead }) => (mails ?? mailsRead ?? []).length > 0)
  // "Tell him what she writes": hers was read last, and his before.
  const asked = messages.findLastIndex(({ role }) => role === 'user')
  if (at >= 0 && at < asked && passesOn(messages[asked]!.content)) return writersIn(messages.slice(0, at))
  const own = ['gmail', 'outlook'].map((id) => connectorRecord(id)?.email?.toLowerCase())
  const bySender = new Map<string, MailRef & { sender: Person }>()
  for (const mail of messages[at]?.mailsRead ?? []) {
    const [sender] = peopleIn(mail.from)
    const address = sender?.address.toLowerCase() ?? ''
    if (sender && !own.includes(address) && !isMachine(sender) && !bySender.has(address))
      bySender.set(address, { ...mail, sender })
  }
  const all = [...bySender.values()]
  // "Reply to her that Ben comes" names nobody who is answered.
  const since = messages.slice(at, Math.max(asked, at + 1))
  const namedIn = (said: readonly Message[]) => {
    const words = new Set(said.flatMap(({ content }) => wordsOf(content)))
    return all.filter(({ sender }) => wordsOf(nameOf(sender)).some((word) => words.has(word)))
  }
  // "Mail Ben …", and then "tell him that, too"
  const addressed = peopleIn(since.findLast(({ addressees }) => addressees)?.addressees ?? '')
  // "Yes to Noor", and then "no to the other one"
  const others = all.filter(({ sender }) => !addressed.some((one) => isSame(one, sender)))
  if (addressed.length > 0 && theOther.test(messages[asked]?.content ?? ''))
    return others.map(({ sender: _, ...mail }) => mail)
  const isToOther = addressed.length > 0 && !addressed.some(({ address }) => bySender.has(address.toLowerCase()))
  if (isToOther && namedIn(messages.slice(asked, asked + 1)).length === 0) return []
  const ofUser = namedIn(since.filter(({ role }) => role === 'user'))
  const named = ofUser.length > 0 ? ofUser : namedIn(since)
  return (named.length > 0 ? named : all).map(({ sender: _, ...mail }) => mail)
}

const theOther = saying('theOther')

/** Somebody is to hear what another one has written. "Tell her that I do what she says" is for herself. */
export const passesOn = (order: string): boolean => quoting.test(order)
const quoting = new RegExp(
  `(?:(?<!\\p{L})(?:him|her|them|ihm|ihr|ihnen|lui|leur|lhes?)|les?|gli|lle),?\\s(?:${sayingOf('passesOn')})(?!\\p{L})|${signsOf('passesOn')}`,
  'iu',
)
