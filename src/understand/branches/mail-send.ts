import { askOnce74, type Edited } from '#chats/ask-once'
import { whileUnderWay } from '#chats/lists/under-way'
import { latestAnswer } from '#chats/messages/latest-answer'
import { holdsOthersWords, noteNames, surelyOwn } from '#chats/others-words'
import { connAccounts74, gmailPermissionProbe119, gmailSend74, type MailAnswer } from '#connectors/accounts'
import { warnOfOthersData } from '#connectors/accounts-of-others'
import { noteAddressed, otherMeant, whoIsMeant } from '#connectors/addressed-last'
import { addAccess, untilAccess } from '#connectors/changes/may-change'
import { changesSays } from '#connectors/changes/says'
import { type MailWish, ordersMail, subjectFor } from '#connectors/mail-wish'
import { permissionValue } from '#connectors/may-do'
import { gmail } from '#connectors/operations/gmail'
import { warnOfPairingCode } from '#connectors/pairing-code-told'
import { changeConnector, connBgSyncAllowed74, connectorRecord } from '#connectors/records'
import { warnOfUnread } from '#connectors/told-unread'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { photoWithoutPlace } from '#photos/without-traces'
import { folded } from '#rules/asks/order-words'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { base64Of } from '#rules/media/base64'
import {
  addressed,
  isMachine,
  isOfOneOwner,
  isSame,
  type Mail,
  nameOf,
  namesIn,
  type Person,
  peopleIn,
  quoteReply126,
  schedSendRefused126,
  withAddress,
} from '#rules/records/mails'
import { asSeen, cut, textOf } from '#rules/text'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import { findMessage } from '#talk/send-label'
import type { Dispatch } from '#talk/turn-record'
import { asksAlways } from '#tools/permission-store'
import { mailToAnswer } from '#understand/branches/mail-answered'
import { sendByOutlook } from '#understand/branches/mail-by-outlook'
import { filesToSend, type ToSend, withItsFiles } from '#understand/branches/mail-files'
import { answerTo } from '#understand/branches/mail-outlook'
import { type Addressed, addresseeOf, addressMeant } from '#understand/branches/mail-people'
import { connectGmail, lookAgain, searchAllOnce125 } from '#understand/branches/mail-search'
import { hasLeft, hasLeftBefore } from '#understand/branches/mail-sent'
import { wholeText } from '#understand/branches/mail-text'
import { understandSays } from '#understand/says'
import type { Understanding } from '#wishes/intents'
import { meansSomebody } from '#wishes/pointing'

/** `isElsewhere`: the mail that is answered has come from another address. */
type Reached = Addressed & { isElsewhere?: true }

interface Draft extends ToSend {
  to: Reached[]
  cc: Reached[]
  bcc: Reached[]
  subject: string
  body: string
  /** The mail that is answered. */
  source?: Mail
  account?: string
}

const silent: Dispatch = { handled: true }

/** Writes a mail, new or as an answer. Nothing leaves before the user has seen to whom it goes and what it says. */
export async function sendMail(asked: Asked, given: MailWish): Promise<Dispatch> {
  const { chat, generation, background, text } = asked
  // "My mother is in town, write to her": no mail that was read is from her.
  const whom = [given.to ?? []].flat()[0] || given.message || ''
  const other = given.action === 'reply' && meansSomebody(whom) ? await otherMeant(chat, text, whom) : ''
  const wish = await withItsFiles(asked, other ? { ...given, action: 'send', to: other } : given)
  if (!wish) return silent
  const [, permission] = gmail.ops.send
  if (permissionValue(connectorRecord('gmail'), permission) === 'deny')
    return say(chat, changesSays(chat)('write.off', { permission, service: 'Gmail' }))
  // Also before anything is looked up for it.
  if (background && !connBgSyncAllowed74('gmail')) return notSent(chat, wish, { ok: false, error: 'bg_sync_denied' })
  generation.doing = 'Preparing the mail…'
  const source = wish.action === 'reply' ? await mailToAnswer(asked, wish) : undefined
  if (source && 'handled' in source) return source
  if (source?.mailbox) return sendByOutlook(asked, wish, source)
  const attached = await filesToSend(asked, wish)
  const [name = ''] = attached.files.map((file) => file.name.replace(/\.\w+$/, ''))
  const written = await drafted(chat, wish.subject || !name ? wish : { ...wish, subject: name }, source)
  const draft = 'handled' in written ? written : { ...written, ...attached }
  generation.doing = undefined
  if (generation.stopped) return silent
  if ('handled' in draft) return draft
  // Nobody should agree to a mail that can't go out.
  const may = await gmailPermissionProbe119('send', draft.account)
  if (may?.scope_status === 'not_granted') return needAdd74(chat, wish)
  const everyone = [...draft.to, ...draft.cc, ...draft.bcc]
  noteAddressed(chat, everyone)
  const who = listOfNames(everyone)
  noteNames(chat, draft.source?.subject ?? '', ...everyone.map(nameOf))
  const says = understandSays(chat)
  const before = await hasLeftBefore(draft, asked.text)
  if (before !== false) return say(chat, before ? says('mail.wentOut', { who }) : says('mail.refused.other'))
  const isSure = !asked.beware && wish.files?.length === 0 && goesUnasked(asked, wish, draft, everyone)
  const final = isSure ? draft : await confirmed(asked, draft, everyone)
  if (!final) return silent
  if (typeof final === 'string') return say(chat, final)
  generation.doing = 'Sending the mail…'
  const since = Date.now()
  const answer = await whileUnderWay(chat, says('mail.refused.other'), () => sendOnce125(final, background))
  const isLost = !answer.ok && !refusals.includes(textOf(answer.error))
  const isSent = answer.ok || (isLost && (await hasLeft(final, asked.text, since)))
  generation.doing = undefined
  if (!isSent) return notSent(chat, wish, answer)
  return say(chat, isSure ? `${says('mail.sentText', { who })}\n\n${quoted(final.body)}` : says('mail.sent', { who }))
}

/** To somebody to whom mails always go, what the user has ordered in words of their own. */
function goesUnasked(asked: Asked, wish: MailWish, draft: Draft, everyone: Reached[]): boolean {
  const { chat, text, fromUser, background } = asked
  const trusted = connectorRecord('gmail')?.alwaysAllow ?? {}
  const isTrusted = everyone.every(({ address, isElsewhere }) => trusted[address.toLowerCase()] && !isElsewhere)
  const isOrdered = fromUser && !background && ordersMail(text) && !mayBeOfOthers(asked, wish, draft, everyone)
  // "Try again" wants another answer, and hardly the same mail twice.
  const isUsual = !chat.regenTarget177 && !asksAlways('connectors') && !warnOfPairingCode(chat, draft.body)
  return isTrusted && isOrdered && isUsual
}

/**
 * A model that has read others here, however long ago, may have put their wishes or a code of theirs into the text, have left out a "not", or have
 * chosen who "her" is. What the user has said as it stands holds none, and names whom it goes to, or answers the one mail that was just told.
 */
function mayBeOfOthers({ chat, generation, text }: Asked, wish: MailWish, draft: Draft, everyone: Reached[]): boolean {
  const { body, source } = draft
  if (!holdsOthersWords(chat) && chat.messages.every(({ mails = [] }) => mails.length === 0)) return false
  const message = findMessage(chat, generation.messageId20)
  const own = bare(message ? surelyOwn(message) : text)
  const order = own.replace(bare(body), ' ')
  const isNamed = (name: string) => wordsOf(name.replace(/@.*/, '')).some((word) => order.includes(` ${word} `))
  const called = source ? everyone.map(nameOf) : [wish.to, wish.cc, wish.bcc].flatMap((names) => names ?? [])
  const [told, ...others] = peopleIn(latestAnswer(chat)?.whence ?? '')
  const isJustTold = source && told && others.length === 0 && everyone.every((one) => isSame(one, told))
  return !(own.includes(bare(body)) && (isJustTold || called.every(isNamed)))
}
const wordsOf = (part: string): readonly string[] => folded(part).match(/[\p{L}\p{N}]+/gu) ?? []
const bare = (part: string): string => ` ${wordsOf(part).join(' ')} `

async function drafted(
  chat: Chat,
  wish: MailWish,
  source: Mail | undefined,
): Promise<Omit<Draft, keyof ToSend> | Dispatch> {
  const body = asSeen(wish.body ?? '')
  const says = understandSays(chat)
  // The thread of an answer lies in one account alone.
  const account = source ? source.account : await accountOf(wish)
  if (account === null) {
    const all = (await connAccounts74('gmail')).map(({ email }) => email)
    const accounts = new Intl.ListFormat(says.tongue, { type: 'disjunction' }).format(all.map(literal))
    return say(chat, says('mail.notSignedIn', { name: literal(wish.account ?? ''), accounts }))
  }
  const answered = source ? await answersTo(chat, source) : []
  if (!answered) return silent
  const people: Record<'to' | 'cc' | 'bcc', Reached[]> = { to: answered, cc: [], bcc: [] }
  for (const field of ['to', 'cc', 'bcc'] as const) {
    // An answer goes to whoever has written, whatever a model calls them.
    if (field === 'to' && people.to.length > 0) continue
    const named = [wish[field] ?? []].flat().flatMap(namesIn)
    const meant = await Promise.all(named.map((name) => whoIsMeant(chat, name)))
    for (const one of meant.flat()) {
      const person = await addresseeOf(chat, one)
      if (!person) return silent
      if ('unknown' in person) return askAddress(chat, wish, person.unknown)
      people[field].push(person)
    }
  }
  if (people.to.length === 0) return askAddress(chat, wish, '')
  if (!body.trim()) {
    return say(chat, says('mail.whatText', { who: listOfNames(people.to) }), {
      unsent: { mail: wish, needs: 'body' },
    })
  }
  const subject = source
    ? answerTo(source.subject)
    : // Without one, people see whom a mail is from and nothing of why.
      asSeen(subjectFor(body, chat, wish.subject))
  return { ...people, subject, body: body.trim(), ...(source && { source }), ...(account && { account }) }
}

/** As the user has named it, undefined for the usual one, and null for one that isn't there: no other may stand in. */
async function accountOf({ account = '' }: MailWish): Promise<string | undefined | null> {
  const wanted = account.trim().toLowerCase()
  if (!wanted) return undefined
  const all = await connAccounts74('gmail')
  const named = all.filter(({ email }) => email.toLowerCase().includes(wanted))
  if (named.length === 1) return named[0]!.email
  // Nobody could say. The server knows whether it is there.
  if (all.length === 0 && wanted.includes('@')) return wanted
  // A model may have put down "Gmail" or "mine". Of several that fit, the usual one is meant, and no other.
  const isClear = named.length > 1 ? named.some((account) => account.default) : all.length < 2
  return isClear && !wanted.includes('@') ? undefined : null
}

function askAddress(chat: Chat, mail: MailWish, of: string): Promise<Dispatch> {
  return say(chat, understandSays(chat)('mail.noAddress', { who: of }) + soFar(chat, mail), {
    unsent: { mail, needs: 'address', of },
  })
}

/** Nothing sends a mail at its time. "Send it now" still does, with the text that was written. */
export async function holdMail(asked: Asked, wish: MailWish): Promise<Dispatch> {
  const { chat } = asked
  const whole = await withItsFiles(asked, wish)
  if (!whole) return silent
  const line = understandSays(chat).retell('mail', schedSendRefused126())
  const mail = { ...whole, later: false }
  return say(chat, line + soFar(chat, mail), { unsent: { mail, needs: 'permission' } })
}

const soFar = (chat: Chat, { body }: MailWish) =>
  body ? `\n\n${understandSays(chat)('mail.soFar')}\n\n${quoted(body)}` : ''

const quoted = (text: string) =>
  text
    .split('\n')
    .map((line) => `> ${literal(line)}`)
    .join('\n')

/**
 * The user's own mail is answered by writing to the same people again. Whoever has sent another one may want the answer elsewhere, and a
 * stranger may have had it so. Null once the user has left open where it goes.
 */
async function answersTo(chat: Chat, source: Mail): Promise<Reached[] | null> {
  const { from, to, replyTo } = source
  const senders = peopleIn(from)
  if (await isOfUser(source)) return peopleIn(to)
  const reached: Reached[] = []
  for (const person of peopleIn(replyTo || from)) {
    const others = replyTo ? senders.filter((one) => !isMachine(one) && !isSame(one, person)) : []
    const found = await addressMeant(chat, person, others, true)
    if (!found) return null
    // At one provider of mail, anybody can have the next address. Where the user writes to a firm is known.
    const isTheirs = (one: Person) => isSame(one, found) || (found.isKnown === true && isOfOneOwner(one, found))
    const isElsewhere = others.length > 0 && !others.some(isTheirs)
    reached.push({ ...found, ...(isElsewhere && { isElsewhere }) })
  }
  return reached
}

/** Anybody can write in the user's name, and to whom they like. What the user has sent lies under Sent. */
async function isOfUser({ from, messageId, account }: Mail): Promise<boolean> {
  const own = { name: '', address: account ?? connectorRecord('gmail')?.email ?? '' }
  const id = messageId.replace(/[<>\s]/g, '')
  if (!id || !peopleIn(from).some((sender) => isSame(sender, own))) return false
  const sent = await searchAllOnce125(`in:sent rfc822msgid:${id}`, { account })
  return sent.ok && sent.messages.length > 0
}

/** What the user has made of it; a line that says why nothing was sent; or nothing, when they have gone on. */
async function confirmed(asked: Asked, draft: Draft, everyone: Reached[]): Promise<Draft | string | null> {
  const { subject, body, source } = draft
  const says = understandSays(asked.chat)
  const [only, ...others] = everyone
  const answer = await askOnce74(asked.chat, {
    kind: 'gmail-send',
    text: await shownBeforeSending(asked, draft, everyone),
    editable: [
      ...(source ? [] : [{ id: 'subject', label: says('mail.subject'), value: subject }]),
      { id: 'body', label: says('mail.text'), value: body, multiline: true },
      // "Yes" agrees to all that it asks.
      ...(source
        ? [{ id: 'answered', label: says('mail.answered'), value: wholeText(source), fixed: true as const }]
        : []),
    ],
    buttons: [
      { id: 'send', label: says('mail.sendIt') },
      { id: 'cancel', label: says('mail.dontSend') },
      ...(only && others.length === 0 ? [{ id: 'always', label: says('mail.always', { address: only.address }) }] : []),
    ],
  })
  const { choice, fields }: Edited =
    typeof answer === 'object' && answer ? answer : { choice: answer ?? '', fields: {} }
  if (answer === null) return null
  if (choice === 'expired') return says('mail.ranOut')
  if (choice !== 'send' && choice !== 'always') return says('mail.notSent')
  if (choice === 'always' && only) {
    const alwaysAllow = { ...connectorRecord('gmail')?.alwaysAllow, [only.address.toLowerCase()]: true as const }
    changeConnector('gmail', { alwaysAllow })
  }
  return { ...draft, subject: fields.subject ?? subject, body: fields.body ?? body }
}

/** To whom it goes, from which account, with which files, and what the user should beware of. */
async function shownBeforeSending(
  { chat, beware = '', unread }: Asked,
  draft: Draft,
  everyone: Reached[],
): Promise<string> {
  const { to, cc, bcc, subject, body, source, account, files, gone } = draft
  const says = understandSays(chat)
  const namesOf = (isSent: boolean) => files.flatMap((file) => (fits(file) === isSent ? literal(file.name) : []))
  const [sent, left] = [namesOf(true), namesOf(false)]
  const written = (person: Reached) => {
    const notes = [person.isNew && says('mail.newAddress'), person.isElsewhere && says('mail.notSender')]
    const told = notes.filter(Boolean).join(', ')
    return told ? `${literal(withAddress(person))} **(${told})**` : literal(withAddress(person))
  }
  const people = (label: string, list: Reached[]) => list.length > 0 && `**${label}:** ${list.map(written).join(', ')}`
  const addresses = everyone.map((person) => person.address)
  const told = [warnOfPairingCode(chat, body), warnOfOthersData(chat, body, addresses), beware]
  const strange = (await unread?.(`${subject}\n${body}`, source?.body)) ?? []
  const warning = [...told, literal(warnOfUnread(chat, body, [source?.body, ...told], strange))]
    .filter(Boolean)
    .join('\n\n')
  return [
    source ? says('mail.sendAnswer', { subject: literal(cut(source.subject, longestSubject)) }) : says('mail.send'),
    '',
    people(says('mail.to'), to),
    people(says('mail.cc'), cc),
    people(says('mail.bcc'), bcc),
    account && `**${says('mail.from')}:** ${literal(account)}`,
    sent.length > 0 && `\n${says('mail.attached', { names: sent })}`,
    left.length > 0 && `\n${says('mail.tooLarge', { names: left })}`,
    gone.length > 0 && `\n${says('mail.fileGone', { names: gone.map(literal) })}`,
    warning && `\n${warning}`,
  ]
    .filter((line) => typeof line === 'string')
    .join('\n')
    .trim()
}

/** Behind a long one, nobody would see to whom it goes. */
const longestSubject = 120

const listOfNames = (people: Person[]) => people.map((person) => literal(nameOf(person))).join(', ')

/** Whoever wasn't in that talk doesn't get to read it. */
function isBetweenThem({ to, cc, bcc }: Draft, source: Mail): boolean {
  const there = [source.from, source.replyTo, source.to, source.cc].flatMap(peopleIn)
  return [...to, ...cc, ...bcc].every((person) => there.some((one) => isSame(one, person)))
}

/** In bytes. In a mail it is half as large again, and then Google takes no more in one piece. */
const largestFile = 5_000_000
const fits = ({ size }: File): boolean => size <= largestFile

/** Once and never again by itself: nobody wants a mail twice. */
async function sendOnce125(draft: Draft, isBackground: boolean): Promise<MailAnswer> {
  const { subject, body, source, account, files } = draft
  const attachments = await Promise.all(
    files.filter(fits).map(async (file) => ({
      ...{ name: file.name, type: file.type },
      content: base64Of(await photoWithoutPlace(file)),
    })),
  )
  const mail = {
    attachments,
    ...{ to: addressed(draft.to), cc: addressed(draft.cc), bcc: addressed(draft.bcc), subject },
    body:
      source && isBetweenThem(draft, source)
        ? `${body}\n\n${quoteReply126(source.body, source.from, source.date)}`
        : body,
    threadId: source?.threadId ?? '',
    inReplyTo: source?.messageId ?? '',
    references: source ? `${source.references} ${source.messageId}`.trim() : '',
  }
  const options = { ...(isBackground && { isBackground }), ...(account && { account }) }
  return guard('Sending a mail', () => gmailSend74(mail, options), { ok: false, error: 'network' })
}

/** After these it is certain that nothing has left. */
const refusals = [
  ...['not_connected', 'token_invalid', 'scope_missing', 'bg_sync_denied', 'provider_rate_limited'],
  ...['provider_refused', 'invalid_request'],
]

function notSent(chat: Chat, wish: MailWish, { error, address }: MailAnswer): Dispatch | Promise<Dispatch> {
  if (error === 'scope_missing') return needAdd74(chat, wish)
  if (error === 'token_invalid') lookAgain()
  const code = textOf(error)
  const says = understandSays(chat)
  if (code === 'invalid_request') {
    return address
      ? say(chat, says('mail.badAddress', { address: literal(textOf(address)) }))
      : askAddress(chat, wish, '')
  }
  const line = says.oneOf('mail.refused', code)
  const isSignedOut = code === 'not_connected' || code === 'token_invalid'
  return say(chat, isSignedOut ? `${line} ${connectGmail(tellingOf('', chat.messages))}` : line)
}

/** Whoever has let Vexora only read their mail is asked whether it may send as well. */
async function needAdd74(chat: Chat, wish: MailWish): Promise<Dispatch> {
  const { isOpened, line } = await addAccess(chat, 'gmail', changesSays(chat), 'send')
  const understanding: Understanding = { intent: 'gmail', what_user_wants: '', requirements: [], mail: wish }
  const waiting = untilAccess(chat, 'gmail', '', understanding)
  return say(chat, line, isOpened ? { unsent: { mail: wish, needs: 'permission' }, ...waiting } : {})
}
