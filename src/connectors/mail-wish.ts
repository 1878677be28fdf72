import { connectorsSays } from '#connectors/says'
import type { Told } from '#core/says'
import { isOf } from '#rules/asks/order-words'
import { peopleIn } from '#rules/records/mails'
import { oneLine, shortenTitle } from '#rules/text'
import { saysNo, saysSend, statesMore } from '#wishes/answers'
import type { Understanding } from '#wishes/intents'
import { folded, type Mark, type Piece, said } from '#wishes/said'

export type MailWish = NonNullable<Understanding['mail']> & {
  /** Whoever asks for them has no other way to look there, so a question is answered with the mails themselves. */
  isList?: true
  /** Which one is answered, once the user was asked. */
  answers?: MailRef
  /** The names of those that go along, once the order was read. */
  files?: readonly string[]
  /** Two may be called alike, and one of them be a stranger’s, however long they are. */
  fileSizes?: readonly number[]
  fileIds?: readonly string[]
}

/** Where a mail lies that was shown, so that it can be read or answered later. Its text isn't kept. */
export interface MailRef {
  messageId: string
  from: string
  subject: string
  account?: string
  /** Where that isn't Gmail: the mail is named as it is there. */
  mailbox?: 'outlook-mail'
}

interface Unsent {
  mail: MailWish
  needs: 'body' | 'permission' | 'address'
  /** Whose address is missing, as the user has named them. */
  of?: string
}

declare module '#core/records' {
  interface Message {
    /** The mails that an answer shows, in its order. */
    mails?: MailRef[]
    /** Those that come after the one that was read out. */
    nextMails?: MailRef[]
    /** A mail that didn't go out yet, and what it waits for. */
    unsent?: Unsent
  }
}

/** What the user says to a mail that couldn't go out yet: whom it is for, what it is to say, or that it may go now. */
export function completed({ mail, needs, of = '' }: Unsent, text: string): MailWish | null {
  if (needs === 'permission') return saysSend(text) ? mail : null
  if (needs === 'body') return saysNo(text) || text.trim().endsWith('?') ? null : { ...mail, body: text.trim() }
  // Who is answered by itself may have written elsewhere, where people have no address.
  const isName = mail.action === 'auto_reply' && !of && text.trim().split(/\s+/).length <= 5 && !saysNo(text)
  if (isName) return { ...mail, to: text.replace(/[,，.。!]\s*\p{L}*\s*$/u, '').trim() }
  const [person] = peopleIn(text)
  if (!person || text.length > 200) return null
  if (!of) return { ...mail, to: person.address }
  const withAddress = `"${of.replaceAll('"', '')}" <${person.address}>`
  const named = (names: MailWish['to']) => [names ?? []].flat().map((name) => name.replace(of, () => withAddress))
  return { ...mail, to: named(mail.to), cc: named(mail.cc), bcc: named(mail.bcc) }
}

/** "Let Anna know that I'm late", but neither "Tell me a joke" nor "Did Anna write?" */
export const ordersMail = (text: string): boolean =>
  (said(text).marks.has('write') || /^\W*(?:e-?)?mail\s/i.test(text)) && statesMore(text)

const writes =
  "(?:e-?mails?|mails?|messages?|texts?|writes?|sends?|contacts?) (?:to )?(?:me|us)(?!\\p{L})|(?:mir|uns) (?:eine? )?(?:\\p{L}+ )?(?:schreib|mail|schick)|(?:me|nos) (?:escrib|env[ií]|mand)|(?:m['’]|nous )(?:écri|envoi)|(?:mi|ci) (?:scriv|mand)"
const answers =
  '(?:answer|reply|respond|write back|tell|say|let (?!me)\\p{L}+ know|antwort|sag|schreib|respond|contest|dil?e|di[gl]|répon|dis(?:-lui)?|rispond)\\p{L}*(?! (?:me|mir|uns|us)(?!\\p{L}))'
const standing = new RegExp(
  `(?<!\\p{L})(?:(?:when(?:ever)?|if|each time|every time|as soon as|wenn|falls|sobald|immer wenn|cuando|si|quand|se|quando)\\s.{1,60}?(?:${writes}).{0,60}?[,:]?\\s(?:then |please |bitte )?${answers}|(?:answer|reply to|respond to|beantworte?|responde a|réponds à) (?:all|every|any|each|alle|jede|todos|tous)(?!\\p{L}).{0,12} (?:mail|e-?mail|message|nachricht|correo|mensaje)|(?:while|as long as|solange|während|mientras|tant que|pendant que) .{1,40}?[,:]? (?:${answers}))`,
  'iu',
)

/** "When Anna emails me, answer that I'm away" is for the mails that are to come, and for none that is there. */
export const answersAlways = (text: string): boolean => standing.test(text)

const longest = 40

/**
 * What a mail is called: as the user or a model has named it, or by the beginning of its first sentence, in its own words.
 * "Take it", for "We take it", would be an order. A text of one short line would only stand there twice.
 */
export function subjectFor(body: string, told: Told, given = ''): string {
  const name = oneLine(given)
  // Of a list, the first thing is no "- thing".
  const bare = (line: string) => line.trim().replace(/^(?:[-*•|]|\d{1,2}[.)])\s+/, '')
  // Nobody reads "| Name | Sum |" above a table as what it is about.
  const lines = body.split('\n').map((line) => bare(line).replace(/\|$/, '').trimEnd().replaceAll(' | ', ', '))
  // A greeting ends in a comma.
  const [first = '', ...others] = lines.filter((line) => line && !/^[^.?!]{1,40}[,，:：]$/.test(line))
  // "The photos are here: https://…" is called by its words.
  const words = first.replace(link, '').trim()
  if (!name && words && words !== first) return shortenTitle(words, longest)
  // “18.000 euros” ends no sentence.
  const [sentence = '', ...more] = first.split(/(?<=[.?!。？！])(?!\d)/)
  const plain = (text: string) => text.replace(/(?<![.。!！\s])[.。!！\s]+$/, '')
  const isAll = sentence.length <= longest && !more.join('').trim() && others.every(isSignature)
  if (name && !(isAll && folded(plain(name)) === folded(plain(sentence)))) return name
  return isAll && sentence ? connectorsSays(told)('mailShort') : shortenTitle(plain(sentence), longest)
}

const link = /(?<!\s)(?:\s*[:：])?\s*https?:\/\/\S+/g

/** "Ben", "Liebe Grüße" */
const isSignature = (line: string) => !/[.?!。？！]$/.test(line) && line.split(/\s+/).length <= 3

const neighbour = isOf(
  `next, previous, before, davor, vorige, vorherige, nachste, anterior, siguiente, proximo, proxima, prima, precedente, prossima, successiva, avant, d'avant,
  precedent, suivant, suivante, 前一封, 上一封, 下一封`,
)
const asking: readonly Mark[] = ['little', 'it', 'goes', 'read', 'open', 'show', 'mail', 'please', 'end']

/** "And the one before?": the mail that follows the one that was read. */
export function isNextMail(text: string): boolean {
  const { pieces } = said(text)
  const isNext = (piece: Piece) => neighbour(folded(piece.text))
  return pieces.some(isNext) && pieces.every((piece) => isNext(piece) || asking.some((mark) => piece.marks.has(mark)))
}
