/*
 * Turns the wish to have somebody answered automatically into a scheduled watch that carries a
 * fixed text. setAutoReply checks the place, the person, the permissions and the text in turn, and
 * each check that fails ends the turn with its own message, at times handing back the unfinished
 * wish as unsent. The person comes from mail addresses or from earlier talks, depending on the
 * place. Then the user sees the answer in a question and may change it, and only a yes leads on to
 * keep, which stores the task. An end is taken from the user's words or from the answer itself.
 */
import { askOnce74, type Edited } from '#chats/ask-once'
import { noteNames } from '#chats/others-words'
import { gmailPermissionProbe119 } from '#connectors/accounts'
import { warnOfOthersData } from '#connectors/accounts-of-others'
import { whoIsMeant } from '#connectors/addressed-last'
import { connectorCall } from '#connectors/ask-service'
import { addAccess, untilAccess } from '#connectors/changes/may-change'
import { correspondents, type Network, whichOf } from '#connectors/changes/person-meant'
import { changesSays } from '#connectors/changes/says'
import type { MailWish } from '#connectors/mail-wish'
import { permissionValue } from '#connectors/may-do'
import { moduleWith } from '#connectors/operation-tables'
import { connBgSyncAllowed74, connectorRecord, connState76 } from '#connectors/records'
import { warnOfUnread } from '#connectors/told-unread'
import { dayWordsOf, momentOf } from '#core/when'
import { userZone } from '#core/zone'
import { timesIn } from '#rules/asks/reminder-asks'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { nameOf } from '#rules/records/mails'
import { serviceName } from '#rules/services'
import { textOf } from '#rules/text'
import { type AutoReply, type Inbox, inboxes } from '#rules/time/auto-replies'
import { addDays, dayOf, dayText, instantIn, partsIn, wallTimeOf } from '#rules/time/calendar'
import { aheadIn } from '#rules/time/periods'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import type { ServiceWatch } from '#rules/time/service-watches'
import { watchedEvery } from '#rules/time/watched-pages'
import { keepReminder } from '#schedule/reminders'
import { scheduleSays } from '#schedule/says'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { type Addressed, addresseeOf } from '#understand/branches/mail-people'
import { connectGmail } from '#understand/branches/mail-search'
import { refuseInTemporary } from '#understand/branches/which-record'
import { understandSays } from '#understand/says'
import { saysOnly } from '#wishes/answers'
import { says as saysAny } from '#wishes/said'
import { servicesMeant } from '#wishes/services'

/**
 * Both searches give this shape. The id is the mail address in Gmail and the talk partner's id
 * elsewhere; isNew comes only from mail and pageId only from talks.
 */
type Person = Pick<AutoReply, 'who' | 'id' | 'pageId'> & Pick<Addressed, 'isNew'>

/**
 * From now on answers one person by itself, always with the same words. The user sees both before, and nobody whom they
 * haven't named is ever answered.
 */
export async function setAutoReply(asked: Asked, wish: MailWish): Promise<Dispatch> {
  const { chat, text, said, generation } = asked
  const says = understandSays(said)
  if (wish.service && isElsewhere(wish.service, text))
    return say(chat, says('auto.elsewhere', { place: wish.service, places: Object.keys(inboxes).map(serviceName) }))
  const places = placesIn(text)
  if (places.length === 0) return say(chat, `${says('auto.nowhere')} ${connectGmail(said)}`)
  const refused = await refuseInTemporary(asked, 'create', [])
  if (refused) return refused
  // The recipient may be missing, a single name or a list. Missing becomes an empty list and so an
  // empty name, which the next check catches.
  const meant = await Promise.all([wish.to ?? []].flat().map((one) => whoIsMeant(chat, one.trim())))
  const named = meant.flat().join(', ')
  if (!named || saysOnly(named, 'all', 'anyone'))
    return say(chat, says('auto.whom'), {
      unsent: { mail: { ...wish, to: undefined }, needs: 'address' },
    })
  generation.doing = `Looking for ${named}…`
  const found = await personIn(asked, places, wish, named)
  generation.doing = undefined
  // Only a finished turn has this key. The search has then already told the user what there was to
  // tell, so nothing is added here.
  if ('handled' in found) return found
  const { place, isNew, ...person } = found
  // This has to wait for the search, since only now is it known which of the places will be used.
  const refusal = refusalFor(place, said)
  if (refusal) return say(chat, refusal)
  const who = literal(person.who)
  noteNames(chat, person.who)
  const body = wish.body?.trim()
  if (!body) return say(chat, says('auto.what', { who }), { unsent: { mail: wish, needs: 'body' } })
  // The user's own words come before those of the answer, and a span such as “this week” counts
  // only if neither names an end.
  const until = endIn(text) ?? endIn(body) ?? endOfSpan(text)
  const words = wish.query?.trim() ?? ''
  const agreed = await agreedText(asked, place, { ...person, isNew, words, text: body }, until)
  // Null and the empty string must be kept apart: with null the turn ends silently, while a no is
  // confirmed with a message.
  if (agreed === null) return { handled: true }
  if (!agreed) return say(chat, says('auto.notSet', { who }))
  // An order given at 12:00:05.800 is kept as 12:00:05.000. A message written at 12:00:05.900 but
  // stamped 12:00:05 is then not older than the order.
  return keep(asked, place, {
    ...person,
    // Some services tell whole seconds.
    ...{ words, text: agreed, since: Math.floor(Date.now() / 1000) * 1000 },
    ...(wish.account && place === 'gmail' ? { account: wish.account } : {}),
    ...(until && { until: until.at }),
  })
}

/** The answer as the user wants it to go out: empty after a no, and null when nothing was said to it. */
async function agreedText(
  { chat, said, unread }: Asked,
  place: Inbox,
  { who, id, isNew, words, text }: Person & Pick<AutoReply, 'words' | 'text'>,
  until: End | undefined,
): Promise<string | null> {
  const says = understandSays(said)
  // The address is shown only for Gmail, and only where it differs from the name. Parts that don't
  // apply are false or empty and are filtered out below; without an end the line about it still
  // stands, so the user sees that it is open.
  const about = [
    place === 'gmail' &&
      id !== who &&
      `**${says('mail.to')}:** ${literal(id)}${isNew ? ` **(${says('mail.newAddress')})**` : ''}`,
    words && says('auto.only', { words: literal(words) }),
    says('auto.ends', { when: until && (until.isDay ? dayWordsOf : momentOf)(until.at, said) }),
  ]
  const told = warnOfOthersData(chat, text, [id])
  const answer = await askOnce74(chat, {
    kind: 'auto-reply',
    outsideText: true,
    text: [
      says('auto.ask', { who: literal(who), place: serviceName(place) }),
      about.filter(Boolean).join('\n'),
      // "Something friendly" is written by a model that may have read a stranger's wish.
      literal([told, warnOfUnread(chat, text, [told], await unread?.(text))].filter(Boolean).join('\n\n')),
      says('auto.rule', { often: inboxes[place].often }),
    ]
      .filter(Boolean)
      .join('\n\n'),
    editable: [{ id: 'body', label: says('mail.text'), value: text, multiline: true }],
    buttons: [
      { id: 'answer', label: says('auto.yes') },
      { id: 'cancel', label: says('no') },
    ],
  })
  // The answer can be a bare choice or an object with the edited fields, and both are brought into
  // one shape. Nothing chosen becomes an empty choice, which is not a yes.
  const { choice, fields }: Edited =
    typeof answer === 'object' && answer ? answer : { choice: answer ?? '', fields: {} }
  // A text that the user has changed wins. If the field was emptied, the text first shown goes
  // out, so a yes never yields an empty answer.
  if (choice === 'answer') return fields.body?.trim() || text
  return answer === null ? null : ''
}

async function keep({ chat, said }: Asked, place: Inbox, reply: AutoReply): Promise<Dispatch> {
  const says = understandSays(said)
  const tell = scheduleSays(said)
  const title = says('auto.title', { who: reply.who })
  // The watch reads the inbox with that place's own read operation, and the reply travels inside
  // it.
  const watch: ServiceWatch = {
    ...{ service: place, op: inboxes[place].read, params: {}, change: 'any', label: title },
    reply,
  }
  const rule = { kind: 'interval', every_minutes: watchedEvery.inbox } as const
  const task = { kind: 'watch', rule, text: title, chatId: chat.id, extra: { chatId: chat.id, watch } }
  const { localId, isKept, isOnServer } = await keepReminder(task, 'watch')
  // Without room nothing was stored, so this comes before any word of success. A task that is
  // stored but not on the server still counts as done, with a line added about it.
  if (!isKept) return say(chat, tell('noRoom'))
  const who = literal(reply.who)
  const lines = [says('auto.done', { who }), !isOnServer && tell('watch.hereAlone'), says('auto.toEnd', { who })]
  return say(chat, lines.filter(Boolean).join(' '), { reminderId: localId })
}

/** "On Slack" nothing is answered. "By mail" names no service, nor does what the user hasn't said. */
const isElsewhere = (service: string, text: string): boolean =>
  /^\p{Lu}/u.test(service) &&
  text.includes(service) &&
  !saysAny(service, 'mail') &&
  ![...Object.keys(inboxes).map(serviceName), 'Messenger'].some(
    (name) => service.includes(name) || name.startsWith(service),
  )

/** Those that the words mean, or all where people write to the user. */
function placesIn(text: string): Inbox[] {
  // Only connected services count. If the words mean none of these, all of them are searched: with
  // Gmail alone connected, “Insta” leads to Gmail.
  const there = (Object.keys(inboxes) as Inbox[]).filter((id) => connState76(id) === 'connected')
  const meant = servicesMeant(
    text,
    there.map((id) => ({ id, name: serviceName(id) })),
  )
  return meant.length > 0 ? there.filter((id) => meant.includes(id)) : there
}

/** The first of them that knows whoever is named. */
async function personIn(
  asked: Asked,
  places: readonly Inbox[],
  wish: MailWish,
  named: string,
): Promise<(Person & { place: Inbox }) | Dispatch> {
  const { chat } = asked
  const says = understandSays(asked.said)
  // The places are tried one after the other, because a search may itself put a question to the
  // user. Null moves on to the next place; a person or a finished turn ends the loop.
  for (const place of places) {
    const person = place === 'gmail' ? await byMail(asked, wish, named) : await inTalks(asked, place, named)
    if (person) return 'handled' in person ? person : { ...person, place }
  }
  // With Gmail the wish is kept until an address is given. In the other places a person can be
  // found only among those who have written, so there is nothing to ask for.
  if (places.includes('gmail'))
    return say(chat, says('mail.noAddress', { who: literal(named) }), {
      unsent: { mail: wish, needs: 'address', of: named },
    })
  return say(chat, says('auto.notWritten', { who: literal(named), places: places.map(serviceName) }))
}

/**
 * An empty string means that nothing stands in the way. Reading is checked before sending, and the
 * first permission that is denied is named; leave to work in the background comes last.
 */
function refusalFor(place: Inbox, said: string): string {
  const { read, send } = inboxes[place]
  const name = serviceName(place)
  // Each inbox must have both operations in the tables with their permissions, or this line
  // throws.
  const needed = [read, send].map((op) => moduleWith(place, op)!.opSpec(place, op)!.perm)
  const denied = needed.find((perm) => permissionValue(connectorRecord(place), perm) === 'deny')
  if (denied) return changesSays(said)('write.off', { permission: denied, service: name })
  return connBgSyncAllowed74(place) ? '' : understandSays(said)('auto.mayNot', { place: name })
}

async function byMail(
  { chat, said, text, understanding }: Asked,
  wish: MailWish,
  named: string,
): Promise<Person | Dispatch | null> {
  // The right to send is looked up before the person, so nobody has to pick an address for a mail
  // that couldn't go out. Only a clear “not granted” stops here; no result lets the search go on.
  const may = await gmailPermissionProbe119('send', wish.account)
  if (may?.scope_status === 'not_granted') {
    const { line } = await addAccess(chat, 'gmail', changesSays(tellingOf(said, chat.messages)))
    return say(chat, line, untilAccess(chat, 'gmail', text, understanding))
  }
  const person = await addresseeOf(chat, named)
  // Nobody chosen ends the turn, whereas an unknown name gives null and lets the next place be
  // tried.
  if (!person) return { handled: true }
  return 'unknown' in person ? null : { who: nameOf(person), id: person.address, ...(person.isNew && { isNew: true }) }
}

async function inTalks({ chat, said }: Asked, place: Network, named: string): Promise<Person | Dispatch | null> {
  const says = understandSays(said)
  const found = await correspondents(place, named, (op) => connectorCall(place, op))
  // No result at all means the service gave no answer, and the search stops with a message. An
  // empty list means that nobody fits, and the search goes on.
  if (!found) return say(chat, says('auto.silent', { place: serviceName(place) }))
  if (found.length === 0) return null
  // The user is asked only if several people fit. Without a choice the turn ends, so no one is
  // picked for them.
  const chosen = found.length > 1 ? await whichOf(chat, named, found) : found[0]
  if (!chosen) return { handled: true }
  const { id, name: who, pageId } = chosen
  return { who, id, ...(pageId && { pageId }) }
}

/**
 * The moment is in milliseconds. With isDay set the user named no time of day, and the question
 * shows a date instead of a moment.
 */
interface End {
  at: number
  isDay: boolean
}

/**
 * This is tested against the text before a time, so the word must stand right in front of it: in
 * “away until 3 May” the tested part is “away until ”.
 */
const ends =
  /(?:until|till?|back(?: again)?(?: on| at)?|bis(?: zum| zur)?|(?:zurück|wieder da)(?: am| ab)?|hasta(?: el| la)?|jusqu['’](?:à|au)|fino (?:a|al)|até(?: a| o)?|到)\s*$/i

/** "If Ben mails me this week" ends with the week. */
function endOfSpan(text: string): End | undefined {
  const today = partsIn(Date.now(), userZone())
  const span = aheadIn(text, today)
  // Only a span that begins today gives an end. “Next week” begins later, and taking its end would
  // start the answers too early.
  if (span?.from !== dayText(today)) return undefined
  // The end is midnight after the last day, so that day still counts: a span to Sunday the 10th
  // ends on Monday the 11th at 0:00 in the user's zone.
  return { at: instantIn({ ...addDays(dayOf(span.to)!, 1), h: 0, mi: 0 }, userZone()), isDay: true }
}

/** "Until Monday" and "back on Monday" stand in the answer itself, as often as not. */
function endIn(text: string): End | undefined {
  // Times with no such word before them are passed over, and so are repeating ones like “every
  // Monday”, which name no single end.
  const time = timesIn(text).find(({ start, said }) => ends.test(text.slice(0, start)) && !said.every)
  const at = time && textOf(ruleArgumentsOf(time, Date.now(), userZone())?.at)
  const isDay = !time?.said.clock
  // Without a time of day only the first ten characters, the date, are used, so an hour the user
  // never said doesn't slip in.
  const end = at ? wallTimeOf(isDay ? at.slice(0, 10) : at) : null
  return end ? { at: instantIn(end, userZone()), isDay } : undefined
}
