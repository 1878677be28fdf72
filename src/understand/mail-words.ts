import type { Chat } from '#core/records'
import { userZone } from '#core/zone'
import { countsUnread, mailAsk, mailPlace } from '#rules/asks/mail-asks'
import { bare } from '#rules/asks/order-words'
import { anyOf } from '#rules/phrases'
import { peopleIn } from '#rules/records/mails'
import { partsIn } from '#rules/time/calendar'
import { saysNo, saysYes } from '#wishes/answers'
import type { Understanding } from '#wishes/intents'

export type MailWish = NonNullable<Understanding['mail']>

/** Where a mail lies that was shown, so that it can be read or answered later. Its text isn't kept. */
export interface MailRef {
  messageId: string
  from: string
  subject: string
  account?: string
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
    /** A mail that didn't go out yet, and what it waits for. */
    unsent?: Unsent
  }
}

type Wish = Pick<Understanding, 'intent'> & Partial<Understanding>

const lastAnswer = ({ messages }: Chat) => messages.findLast(({ role }) => role === 'assistant')

/** Where the words leave no doubt no model has to read them: a slow one would take half a minute. */
export function mailTurn(text: string, chat: Chat): Wish | null {
  const { unsent, mails = [] } = lastAnswer(chat) ?? {}
  const more = unsent && completed(unsent, text)
  if (more) return { intent: 'gmail', mail: more }
  const today = partsIn(Date.now(), userZone())
  const isShown = mails.length > 0 && mailPlace(text) !== null
  return isShown || countsUnread(text) || mailAsk(text, today) ? { intent: 'gmail', mail: { action: 'search' } } : null
}

const sendsIt =
  /^(?:ok(?:ay)? )?(?:(?:send|try|do) it(?: again| now)*|send(?: again| now)|schick(?:e)? (?:sie|es|ihn)(?: jetzt)?(?: ab| los)?|sende? (?:sie|es)|envialo|mandalo|enviar(?:lo)?|(?:现在|再)?发送?吧?)$/

function completed({ mail, needs, of = '' }: Unsent, text: string): MailWish | null {
  if (needs === 'permission') return sendsIt.test(bare(text)) || saysYes(text) ? mail : null
  if (needs === 'body') return saysNo(text) || text.trim().endsWith('?') ? null : { ...mail, body: text.trim() }
  const [person] = peopleIn(text)
  if (!person || text.length > 200) return null
  if (!of) return { ...mail, to: person.address }
  const withAddress = `"${of.replaceAll('"', '')}" <${person.address}>`
  const named = (names: MailWish['to']) => [names ?? []].flat().map((name) => name.replace(of, () => withAddress))
  return { ...mail, to: named(mail.to), cc: named(mail.cc), bcc: named(mail.bcc) }
}

/** With Gmail connected, one of these may want a mail sent, and a model reads the message first. */
const sends = anyOf(
  `write back, write him, write her, write them, reply, respond to, answer him, answer her, answer them, send a mail, send an email, send an e-mail, send mail, send him, send her,
  send them, email to, e-mail to, mail to, email him, email her, let him know, let her know, let them know, antworte, beantworte, schreib ihm, schreib ihr,
  schreibe ihm, schreibe ihr, schick ihm, schick ihr, schicke ihm, schicke ihr, mail an, e-mail an, sag ihm, sag ihr, escríbele, escribele, escribe a, respóndele, respondele,
  responde a, responde al, responde que, contéstale, contestale, contesta a, contesta al, contesta que, correo a, envíale, enviale, mándale, mandale, avisa a, avísale, avisale, dile a, dile que, réponds,
  écris à, écris-lui, mail à`,
  'i',
)
/** "Schreib Anna, dass …" and "Let Anna know …", but neither "Write Python code" nor "Schreib ein Gedicht". */
const toSomebody = [
  /(?<!\p{L})[Ww]rite to (?!an? |the (?:file|disk|console|database|log|table)|disk|file|std|me|us)\S/u,
  /(?<!\p{L})(?:[Ll]et|[Ww]rite|[Tt]ell|[Aa]nswer) (?!me |us |you )(?:my )?\p{L}+(?: \p{Lu}\p{L}+)? (?:know |that |I(?:'|’| )|we )/u,
  /(?<!\p{L})[Aa]nswer (?:the|that|this|his|her|their|\p{Lu}\p{L}+['’]s) (?:\p{L}+ )?(?:e-?mail|mail)/u,
  /(?<!\p{L})(?:[Ee]-?mail|[Mm]ail|[Mm]essage|[Ss]end) (?:my )?\p{Lu}\p{L}+/u,
  /^(?:[Pp]lease )?(?:[Ee]-?mail|[Mm]ail) (?:my|our|the) (?!address|account|provider|app|server)\p{L}+ /u,
  /(?<!\p{L})[Ss](?:chreibe?|age?|chicke?)(?: (?:bitte|doch|mal))* (?:an )?(?:meine[rmn] )?\p{Lu}[\p{L}-]+(?: \p{Lu}[\p{L}-]+)?(?:,? (?:dass|ob) | Bescheid| eine )/u,
  /(?<!\p{L})[Ss]chicke? (?:meine[rmn] )?\p{Lu}\p{L}+ (?:die|den|das|mein)/u,
  /\p{Lu}\p{L}+ (?:schreiben|mailen|antworten),? (?:dass|ob) |(?<!\p{L})[Ss]chreibe? an \S+@/u,
  /写信|寫信|回信|回复|回覆|发邮件|發郵件|写邮件|(?:发|写)(?:一封|一个|个|封)邮件|邮件给|告诉(?!我)|告訴(?!我)/,
]
/** "How do I write to a file?" and "What does “reply” mean?" want to know something. "Did Anna write to me?" does too. */
const asks =
  /^\W*(?:how|what|why|when|where|who|did|does|has|wie|was|warum|wann|wer|hat|cómo|qué|por qué|cuándo|quién)(?!\p{L})|怎么|什么是/iu

export function maySendMail(text: string): boolean {
  return !asks.test(text) && (sends.test(text) || toSomebody.some((pattern) => pattern.test(text)))
}
