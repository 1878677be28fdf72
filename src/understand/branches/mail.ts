import { askOnce74 } from '#chats/ask-once'
import { lastSaid } from '#chats/messages/latest-answer'
import { postAssistant20 } from '#chats/post'
import { connAccounts74 } from '#connectors/accounts'
import { connectorCall } from '#connectors/ask-service'
import { countsUnread, type MailAsk, mailAsk, mailPlace, mailQuery } from '#connectors/mail-asks'
import { isNextMail, type MailRef, type MailWish } from '#connectors/mail-wish'
import { connBgSyncAllowed74, connDraftsTier119, connState76 } from '#connectors/records'
import type { Chat } from '#core/records'
import { agoOf } from '#core/when'
import { userZone } from '#core/zone'
import { intentTextOf, withoutGreeting } from '#rules/asks/turn-text'
import { recordOf } from '#rules/record'
import type { Mail } from '#rules/records/mails'
import { textOf } from '#rules/text'
import { partsIn } from '#rules/time/calendar'
import type { Asked, Outcome } from '#talk/given-to-branches'
import { nothingDone, say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { looksInOutlook, mailInOutlook } from '#understand/branches/mail-outlook'
import {
  countedList,
  type FoundAbout,
  listedMails,
  mayRead,
  mostShown,
  searchInFewerWords,
  theMail,
  troubleLine,
} from '#understand/branches/mail-search'
import { mailRows, mailText } from '#understand/branches/mail-text'
import { type UnderstandSays, understandSays } from '#understand/says'

/** The user's mail, through the Gmail account that they have connected. No model reads or sends any of it. */
export async function tendMail(asked: Asked): Promise<Outcome> {
  const { understanding, background } = asked
  const wish: MailWish = understanding.mail ?? {}
  if (wish.action === 'auto_reply') return (await import('#understand/branches/auto-reply')).setAutoReply(asked, wish)
  const isToSend = wish.action === 'send' || wish.action === 'reply'
  const isRead = !isToSend && looksInOutlook(background)
  if (connState76('gmail') !== 'connected' && !isRead) return withoutGmail(asked, isToSend)
  if (isToSend) {
    const { holdMail, sendMail } = await import('#understand/branches/mail-send')
    return wish.later ? holdMail(asked, wish) : sendMail(asked, wish)
  }
  return showMail(asked, wish)
}

/** A text to be sent is of use also to whoever has to send it by hand. */
function withoutGmail(asked: Asked, isToSend: boolean): Dispatch | Promise<Dispatch> {
  const { chat, said, understanding } = asked
  // In Outlook the answer can look with a tool, which sends nothing.
  if (connState76('outlook') === 'connected') return isToSend ? throughOutlook(asked) : { handled: false }
  if (!understanding.mail) return nothingDone
  if (!isToSend) {
    return say(chat, troubleLine(connState76('gmail') === 'attention' ? 'token_invalid' : 'not_connected', said))
  }
  const offer =
    'Write the mail for the user to copy. Say that it has not been sent, and that you could send it with Gmail connected: [Connect Gmail](vexora://connect?service=gmail)'
  return { handled: false, note: `[Nothing has been done for this message, and no mail was sent. ${offer}]` }
}

async function throughOutlook(asked: Asked): Promise<Dispatch> {
  const wish = asked.understanding.mail ?? {}
  if (wish.later) return (await import('#understand/branches/mail-send')).holdMail(asked, wish)
  return (await import('#understand/branches/mail-by-outlook')).sendByOutlook(asked, wish)
}

async function showMail(asked: Asked, wish: MailWish): Promise<Dispatch> {
  const { chat, text, said, background, generation } = asked
  const says = understandSays(said)
  if (background && !connBgSyncAllowed74('gmail')) return say(chat, troubleLine('bg_sync_denied', said))
  const refusal = await mayRead(chat)
  if (refusal) return say(chat, refusal)
  const [now, zone] = [Date.now(), userZone()]
  const own = withoutGreeting(intentTextOf(text))
  if (countsUnread(own)) return say(chat, await unreadLine(said, background))
  const shown = shownFrom(chat, own, says)
  // Another of them may be asked for next.
  if (typeof shown === 'string') return say(chat, shown, { mails: listedMails(chat).at(-1), nextMails: [] })
  const [ref, ...others] = shown
  const ask = mailAsk(own, partsIn(now, zone))
  // What is asked of the mails, and not for them, a model answers, which can look there too.
  if (!ref && !ask && !wish.isList && (!wish.query || /[?？]\s*$/.test(text))) return { handled: false }
  // What a model has understood may name it where the words of the message don't.
  const queries = [ask && mailQuery(ask, zone), (!ask || wish.query) && wordedQuery(wish.query)].filter(isText)
  const withDrafts = !ref && !background && (await wantsDrafts(chat, queries[0]!))
  generation.doing = 'Looking through your mail…'
  const search = { account: wish.account, isBackground: background, includeDrafts: withDrafts }
  const found: FoundAbout = ref ? await theMail(ref, background) : await searchInFewerWords(queries, search)
  generation.doing = undefined
  if (generation.stopped) return { handled: true }
  if (!found.ok) return say(chat, troubleLine(found.error, said))
  const mails = found.messages.slice(0, ask?.most ?? mostShown)
  const [first] = mails
  // What was looked for tells where it was misheard.
  const sought = wish.query && !wish.query.includes(':') ? { about: wish.query } : null
  if (!first) return say(chat, `${amount(0, ask ?? sought, says)}.`)
  const isOne = mails.length === 1
  const [whole = first] = isOne && first.mailbox && !first.body ? await mailInOutlook(refOf(first)) : []
  const list = async () =>
    [
      `${amount(mails.length, found.about ? { ...ask, about: found.about } : ask, says)}:`,
      ...(await mailRows(mails, said, ask?.isUnread)),
    ].join('\n')
  const next = isOne ? (ref ? others : found.messages.slice(1).map(refOf)) : undefined
  const age = found.savedAt ? `${says('mail.away', { ago: agoOf(found.savedAt, said) })}\n\n` : ''
  return show(chat, age + (isOne ? mailText(whole, said) : await list()), mails, next)
}

/** Of the mails that were shown the one that is meant, with those behind it; or why it isn't there. */
function shownFrom(chat: Chat, text: string, says: UnderstandSays): readonly MailRef[] | string {
  const { nextMails } = lastSaid(chat) ?? {}
  if (nextMails && isNextMail(text)) return nextMails.length > 0 ? nextMails : says('mail.lastOne')
  const place = mailPlace(text)
  const list = place && countedList(listedMails(chat))
  if (!list) return []
  const left = list.slice(place > 0 ? place - 1 : place)
  return left.length > 0 ? left : says('mail.listEnds', { count: list.length })
}

/** Of all accounts together, and without newsletters and the like. */
async function unreadLine(said: string, isBackground: boolean): Promise<string> {
  const says = understandSays(said)
  const there = looksInOutlook(isBackground) ? await connectorCall('outlook-mail', 'countUnread') : { ok: false }
  const inOutlook = there.ok ? says('mail.unreadInOutlook', { count: Number(recordOf(there.result).count) || 0 }) : ''
  if (inOutlook && connState76('gmail') !== 'connected') return inOutlook
  const accounts = await connAccounts74('gmail')
  const asked = accounts.length > 1 ? accounts.map(({ email }) => ({ account: email })) : [{}]
  const answers = await Promise.all(asked.map((account) => connectorCall('gmail', 'countUnread', {}, account)))
  const failed = answers.find(({ ok }) => !ok)
  if (failed) return troubleLine(textOf(failed.error), said)
  const count = answers.reduce((sum, { result }) => sum + (Number(recordOf(result).count) || 0), 0)
  return [says('mail.countUnread', { count }), inOutlook].filter(Boolean).join(' ')
}

/** Others have written it: what asks something there asks nothing of this chat. */
async function show(chat: Chat, text: string, shown: readonly Mail[], nextMails?: MailRef[]): Promise<Dispatch> {
  chat.accountsRead = true
  await postAssistant20(chat, text, { outsideText: true, mails: shown.map(refOf), ...(nextMails && { nextMails }) })
  return { handled: true }
}

const refOf = ({ messageId, from, subject, account, mailbox }: Mail): MailRef => ({
  messageId,
  from,
  subject,
  ...(account && { account }),
  ...(mailbox && { mailbox }),
})

/** "3 unread mails from Anna", "No mail about the trip". */
function amount(count: number, ask: Partial<MailAsk> | null, says: UnderstandSays): string {
  const { isUnread, from, about, most = mostShown } = ask ?? {}
  return says('mail.amount', { count, isCut: count === most && count > 1, isUnread, from, about })
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''

/** A model gives words, or what Gmail's own search field takes. */
const wordedQuery = (query = '') => query.replace(/[(){}]/g, ' ').trim() || 'in:inbox'

/** Asked where the user wants to be asked, and where a draft could be found at all. */
async function wantsDrafts(chat: Chat, query: string): Promise<boolean> {
  if (connDraftsTier119() !== 'ask' || /\b(?:in:inbox|is:unread|from:)/.test(query)) return false
  const says = understandSays(chat)
  const buttons = [
    { id: 'yes', label: says('mail.withDrafts') },
    { id: 'no', label: says('mail.withoutDrafts') },
  ]
  return (await askOnce74(chat, { kind: 'gmail-drafts', text: says('mail.drafts'), buttons })) === 'yes'
}
