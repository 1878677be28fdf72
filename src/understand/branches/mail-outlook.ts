import type { Parameters } from '#connectors/ask-service'
import { mailOperators } from '#connectors/mail-asks'
import type { MailRef } from '#connectors/mail-wish'
import { permissionValue } from '#connectors/may-do'
import { outlookMail } from '#connectors/operations/outlook'
import { readOrRecall } from '#connectors/reads/last-answers'
import { connBgSyncAllowed74, connectorRecord, connState76 } from '#connectors/records'
import { recordOf } from '#rules/record'
import { type Mail, mailsIn, peopleIn } from '#rules/records/mails'
import { oneLine, textOf } from '#rules/text'

/** Who has two mailboxes doesn't say in which a mail lies. */

const [, reading] = outlookMail.ops.searchMessages
const mostAsked = 25

/** Where it may be read without a question. */
export const looksInOutlook = (isBackground: boolean = false): boolean =>
  connState76('outlook') === 'connected' &&
  permissionValue(connectorRecord('outlook'), reading) === 'allow' &&
  (!isBackground || connBgSyncAllowed74('outlook'))

/** What the user has sent to somebody, Microsoft finds among all that was. */
const sentTo = /^in:sent (?=to:)/

/** What Outlook has for a search that is written as Gmail takes it. */
export async function searchOutlook(query: string, isBackground: boolean = false): Promise<Mail[]> {
  const params = asOutlookSearches(query.replace(sentTo, ''))
  if (!looksInOutlook(isBackground) || !params) return []
  const { ok, result } = await readOrRecall(
    'outlook-mail',
    'searchMessages',
    { ...params, per_page: mostAsked },
    { isLook: true },
  )
  if (!ok) return []
  const [after = 0, before = Number.POSITIVE_INFINITY] = ['after', 'before'].map((name) => {
    const [, seconds] = new RegExp(`\\b${name}:(\\d+)`).exec(query) ?? []
    return seconds ? Number(seconds) * 1000 : undefined
  })
  const own = connectorRecord('outlook')?.email?.toLowerCase()
  const isOwn = ({ from }: Mail) => peopleIn(from).some(({ address }) => address.toLowerCase() === own)
  const isMeant = (mail: Mail) =>
    mail.at >= after &&
    mail.at < before &&
    (mail.isUnread || !/\bis:unread\b/.test(query)) &&
    (isOwn(mail) || !sentTo.test(query))
  return mailsIn(recordOf(result).messages)
    .filter(isMeant)
    .map((mail) => ({ ...mail, messageId: mail.id, mailbox: 'outlook-mail' as const }))
}

/** Null for what lies in no inbox there, as drafts and what was sent. */
export function asOutlookSearches(query: string): Parameters | null {
  if (/\b(?:in:(?!inbox\b)|rfc822msgid:)/.test(query)) return null
  const isEither = query.includes('{')
  const people = Array.from(query.matchAll(/\b(from|to):(?:\(([^)]*)\)|([^\s}]+))/g)).slice(0, isEither ? 1 : undefined)
  const named = people.flatMap(([, field, several, one]) =>
    (several ?? one ?? '').split(/\s+/).map((word) => `${isEither ? 'participants' : field}:${word}`),
  )
  const words = isEither ? '' : oneLine(query.replace(mailOperators, ' '))
  const files = /\bhas:attachment\b/.test(query) ? ['hasAttachments:true'] : []
  // Without "AND", Outlook takes several of one kind for a choice.
  return { q: [...named, ...files, words].filter(Boolean).join(' AND ') }
}

/** The text of one that was found: a search only gives its beginning. */
export async function mailInOutlook({ messageId: id, from, subject }: MailRef): Promise<Mail[]> {
  const { ok, result } = await readOrRecall('outlook-mail', 'getMessage', { id }, { isLook: true })
  if (!ok) return []
  const [head = '', ...body] = textOf(result).split('\n\n')
  const [, date = ''] = /, (\d{4}-\d\d-\d\d \d\d:\d\d UTC)$/m.exec(head) ?? []
  const [, files = ''] = /^Attached: (.+)$/m.exec(head) ?? []
  const attachments = files ? files.split(', ').map((name) => ({ name })) : []
  const [mail] = mailsIn([{ id, messageId: id, from, subject, date, body: body.join('\n\n'), attachments }])
  return [{ ...mail!, mailbox: 'outlook-mail' }]
}

const answering =
  /^(?:(?:re|aw|rv|antw|sv|vs|odp|vá|ynt|res|rif|ref|atb|ats|vast|bls|απ|отв|відп|trả lời|回复|答复|回覆|答覆|返信|답장|회신)\s*[:：]\s*)+/iu
/** Each language has a sign of its own for it. Outlook sends “Accepted: Dinner” as well, to whoever has invited the user under a name of their choice. */
const [mayAnswer, mayAnswerThere] = [/^\p{L}{1,4}\s?[:：]/u, /^\p{L}[\p{L}\p{M} ]{0,20}[:：]/u]

/** "Re:" once, whatever language the one before has used. */
export const answerTo = (subject: string): string => `Re: ${subject.replace(answering, '')}`

/**
 * Outlook names no mails that came before. Whoever has answered a stranger once has taken over the name that they have chosen, so in doubt a mail was an
 * answer.
 */
export const isAnswer = ({ subject, references, mailbox }: Pick<Mail, 'subject' | 'references' | 'mailbox'>): boolean =>
  references !== '' || answering.test(subject) || (mailbox ? mayAnswerThere : mayAnswer).test(subject)
