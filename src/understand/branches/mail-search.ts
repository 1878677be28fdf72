import { askOnce74 } from '#chats/ask-once'
import { connAccounts74, gmailSearch64 } from '#connectors/accounts'
import { permissionValue } from '#connectors/gate'
import { connRevalidate64 } from '#connectors/grants'
import { gmail } from '#connectors/legs/gmail'
import type { MailRef } from '#connectors/mail-wish'
import { connectorRecord } from '#connectors/records'
import { connectionRepliesTo } from '#connectors/replies'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { tellingOf } from '#rules/language/languages'
import { type Mail, mailsIn } from '#rules/records/mails'
import { textOf } from '#rules/text'
import { accountRepliesTo } from '#understand/account-replies'
import { orRecall } from '#vault/reads/saved'
import { vaultSays } from '#vault/says'

const [, reading] = gmail.ops.searchMessages

/** What the user has set for looking into their mail. */
export const readingValue = (): ReturnType<typeof permissionValue> => permissionValue(connectorRecord('gmail'), reading)

/** Mails that were found, or why there are none: a code of the server. */
/** `savedAt`: Gmail can't be reached, and had this then. */
export type Found = { ok: true; messages: Mail[]; savedAt?: number } | { ok: false; error: string }

export const mostShown = 10
export const connectGmail = '[Connect Gmail](vexora://connect?service=gmail)'

/** The mails of the latest answers that showed some, in the order of the chat. */
export function listedMails({ messages }: Chat): MailRef[][] {
  return messages.slice(-12).flatMap(({ mails = [] }) => (mails.length > 0 ? [mails] : []))
}

/** The list that "the second one" counts in: a single mail that was read out since leaves it as it was. */
export const countedList = (lists: readonly MailRef[][]): MailRef[] | undefined =>
  lists.findLast(({ length }) => length > 1) ?? lists.at(-1)

export function theMail({ messageId, account }: MailRef, isBackground: boolean): Promise<Found> {
  const id = messageId.replace(/[<>\s]/g, '')
  // Some mails have none, and Gmail would give whatever came last.
  if (!id) return Promise.resolve({ ok: true, messages: [] })
  return searchOnce125(`rfc822msgid:${id}`, account, isBackground)
}

async function searchOnce125(
  query: string,
  account: string | undefined,
  isBackground: boolean,
  includeDrafts: boolean = false,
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

/** In every account that is signed in, or in the one that was named. A failure in one hides nothing of the others. */
export async function searchAllOnce125(
  query: string,
  account: string = '',
  isBackground: boolean = false,
  includeDrafts: boolean = false,
): Promise<Found> {
  const accounts = (await connAccounts74('gmail')).map(({ email }) => email)
  const named = account && accounts.filter((email) => email.toLowerCase().includes(account.toLowerCase()))
  const wanted = named && named.length > 0 ? named : accounts
  if (wanted.length < 2) return searchOnce125(query, named ? wanted[0] : undefined, isBackground, includeDrafts)
  const merged = new Map<string, Mail>()
  let trouble = ''
  let savedAt: number | undefined
  for (const email of wanted) {
    const found = await searchOnce125(query, email, isBackground, includeDrafts)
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

/** Why the user's mail may not be read, or nothing. */
export async function mayRead(chat: Chat): Promise<string> {
  const words = accountRepliesTo(tellingOf('', chat.messages))
  const value = readingValue()
  if (value === 'allow') return ''
  if (value === 'deny') return vaultSays(chat)('write.off', { permission: reading, service: 'Gmail' })
  const buttons = [
    { id: 'allow', label: words.look },
    { id: 'deny', label: words.no },
  ]
  const answer = await askOnce74(chat, { kind: 'gmail-read', text: words.mayLook('Gmail'), buttons })
  return answer === 'allow' ? '' : words.mailUnseen
}

const troubles: Readonly<Record<string, string>> = {
  not_connected: `Gmail is not connected yet. ${connectGmail}, then ask me again.`,
  token_invalid: `The sign-in for Gmail has ended. ${connectGmail} again, then ask me once more.`,
  scope_missing: `Google has not allowed Vexora to read your mail. ${connectGmail} again and allow it there, then ask me once more.`,
  bg_sync_denied: 'I did not look into your mail: background sync is turned off for Gmail.',
  provider_rate_limited: 'Gmail is busy — try again in a moment.',
}

export function troubleLine(error: string, said: string = ''): string {
  const words = connectionRepliesTo(said)
  const { other, token_invalid: ended } = accountRepliesTo(said).troubles
  // English has a sentence for each.
  if (other && error === 'not_connected') return `${words.away('Gmail')} ${words.connectFirst('Gmail', 'gmail')}`
  if (other && error === 'token_invalid') return `Gmail: ${ended} ${words.connectFirst('Gmail', 'gmail')}`
  if (other) return `Gmail: ${accountRepliesTo(said).troubles[error] ?? other}`
  return troubles[error] ?? 'Gmail did not answer just now — try again in a moment.'
}
