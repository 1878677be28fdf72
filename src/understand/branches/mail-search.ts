import { askOnce74 } from '#chats/ask-once'
import { connAccounts74, gmailSearch64 } from '#connectors/accounts'
import { changesSays } from '#connectors/changes/says'
import { connRevalidate64 } from '#connectors/check-and-sign-out'
import { fewerInMail } from '#connectors/mail-asks'
import type { MailRef } from '#connectors/mail-wish'
import { permissionValue } from '#connectors/may-do'
import { gmail } from '#connectors/operations/gmail'
import { orRecall } from '#connectors/reads/last-answers'
import { connBgSyncAllowed74, connectorRecord, connState76 } from '#connectors/records'
import { connectorsSays } from '#connectors/says'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { type Mail, mailsIn } from '#rules/records/mails'
import { textOf } from '#rules/text'
import { looksInOutlook, mailInOutlook, searchOutlook } from '#understand/branches/mail-outlook'
import { understandSays } from '#understand/says'

const [, reading] = gmail.ops.searchMessages

/** What the user has set for looking into their mail. */
export const readingValue = (): ReturnType<typeof permissionValue> => permissionValue(connectorRecord('gmail'), reading)

/** Mails that were found, or why there are none: a code of the server. `savedAt`: Gmail can't be reached, and had this then. */
export type Found = { ok: true; messages: Mail[]; savedAt?: number } | { ok: false; error: string }

/** Found with fewer words than were asked for: `about` tells which. */
export type FoundAbout = Found & { about?: string }

/** Where mail is looked for, and for whom. */
interface Search {
  /** An address or a part of it. Without one, every mailbox that is connected. */
  account?: string | undefined
  /** Nobody looks on, so only the services are asked that may be used then. */
  isBackground?: boolean
  includeDrafts?: boolean
}

export const mostShown = 10

/** The mails of the latest answers that showed some, in the order of the chat. */
export function listedMails({ messages }: Chat): MailRef[][] {
  return messages.slice(-12).flatMap(({ mails = [] }) => (mails.length > 0 ? [mails] : []))
}

/** The list that "the second one" counts in: a single mail that was read out since leaves it as it was. */
export const countedList = (lists: readonly MailRef[][]): MailRef[] | undefined =>
  lists.findLast(({ length }) => length > 1) ?? lists.at(-1)

export async function theMail(mail: MailRef, isBackground: boolean): Promise<Found> {
  const { messageId, account, mailbox } = mail
  if (mailbox && isBackground && !connBgSyncAllowed74('outlook')) return { ok: false, error: 'bg_sync_denied' }
  if (mailbox) return { ok: true, messages: await mailInOutlook(mail) }
  const id = messageId.replace(/[<>\s]/g, '')
  // Some mails have none, and Gmail would give whatever came last.
  if (!id) return { ok: true, messages: [] }
  return searchOnce125(`rfc822msgid:${id}`, { account, isBackground })
}

/** In the one account, by its whole address, or in the usual one. */
async function searchOnce125(
  query: string,
  { account, isBackground = false, includeDrafts = false }: Search,
): Promise<Found> {
  const answer = await orRecall('gmail', ['search', query, includeDrafts, account ?? ''], async () => {
    const options = { isBackground, includeDrafts, ...(account && { account }) }
    const { ok, messages, error } = await gmailSearch64(query, mostShown, options)
    return ok ? { ok, result: messages } : { ok, error: textOf(error) }
  })
  if (answer.ok) {
    const { savedAt } = answer
    return { ok: true, messages: mailsIn(answer.result, account), ...(savedAt && { savedAt }) }
  }
  if (answer.error === 'token_invalid') lookAgain()
  return { ok: false, error: textOf(answer.error) || 'network' }
}

/** Whoever asks next whether Gmail is connected should hear how it is now. Nobody waits for it. */
export function lookAgain(): void {
  void guard('Looking whether Gmail is still signed in', () => connRevalidate64('gmail'), undefined)
}

export const isOutlookAlone = (): boolean => connState76('gmail') !== 'connected' && looksInOutlook()
const nothing: Found = { ok: true, messages: [] }

/** A failure in one mailbox hides nothing of the others. */
export async function searchAllOnce125(query: string, search: Search = {}): Promise<Found> {
  const [found, others] = await Promise.all([
    isOutlookAlone() ? nothing : searchGmail(query, search),
    search.account ? [] : searchOutlook(query, search.isBackground),
  ])
  if (others.length === 0) return found
  const messages = [...(found.ok ? found.messages : []), ...others].sort((one, other) => other.at - one.at)
  return { ...found, ok: true, messages }
}

async function searchGmail(query: string, search: Search): Promise<Found> {
  const { account } = search
  const accounts = (await connAccounts74('gmail')).map(({ email }) => email)
  const named = account && accounts.filter((email) => email.toLowerCase().includes(account.toLowerCase()))
  const wanted = named && named.length > 0 ? named : accounts
  if (wanted.length < 2) return searchOnce125(query, { ...search, account: named ? wanted[0] : undefined })
  const merged = new Map<string, Mail>()
  let trouble = ''
  let savedAt: number | undefined
  for (const email of wanted) {
    const found = await searchOnce125(query, { ...search, account: email })
    if (!found.ok) trouble ||= found.error
    else {
      savedAt ??= found.savedAt
      for (const mail of found.messages) {
        const key = mail.id || [mail.subject, mail.from, mail.date].join('|')
        if (!merged.has(key)) merged.set(key, mail)
      }
    }
  }
  if (merged.size === 0 && trouble) return { ok: false, error: trouble }
  const messages = [...merged.values()].sort((one, other) => other.at - one.at)
  return { ok: true, messages, ...(savedAt && { savedAt }) }
}

/** The first of these searches that finds something, each with fewer words until it does. */
export async function searchInFewerWords(queries: readonly string[], search: Search): Promise<FoundAbout> {
  // A model mostly names the words of the message once more.
  const [first, ...others] = new Map(queries.flatMap(fewerInMail).map((one) => [one.q, one])).values()
  const whole = await searchAllOnce125(first!.q, search)
  if (!whole.ok || whole.messages.length > 0) return whole
  for (const { about, q } of others.slice(0, mostTried)) {
    const found = await searchAllOnce125(q, search)
    if (found.ok && found.messages.length > 0) return { ...found, about }
  }
  return whole
}

const mostTried = 6

/** Why the user's mail may not be read, or nothing. */
export async function mayRead(chat: Chat): Promise<string> {
  const says = understandSays(chat)
  const value = readingValue()
  if (value === 'allow' || isOutlookAlone()) return ''
  if (value === 'deny') return changesSays(chat)('write.off', { permission: reading, service: 'Gmail' })
  const buttons = [
    { id: 'allow', label: says('look') },
    { id: 'deny', label: says('no') },
  ]
  const answer = await askOnce74(chat, { kind: 'gmail-read', text: says('mayLook', { names: 'Gmail' }), buttons })
  return answer === 'allow' ? '' : says('mail.unseen')
}

/** What Gmail connected anew may mend. */
const signedOut = ['not_connected', 'token_invalid', 'scope_missing']

export function troubleLine(error: string, said: string): string {
  const line = understandSays(said).oneOf('mail.trouble', error)
  return signedOut.includes(error) ? `${line} ${connectGmail(said)}` : line
}

export const connectGmail = (said: string): string =>
  connectorsSays(said)('connectFirst', { name: 'Gmail', id: 'gmail' })
