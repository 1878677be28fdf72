import { noteNames } from '#chats/others-words'
import { connectorCall } from '#connectors/ask-service'
import { howToConnect } from '#connectors/connect-by-talking'
import { permissionValue } from '#connectors/may-do'
import { moduleWith, serviceTile112 } from '#connectors/operation-tables'
import { connBgSyncAllowed74, connectorRecord, connState76 } from '#connectors/records'
import { repositoriesIn } from '#connectors/repositories'
import type { Chat } from '#core/records'
import { momentOf, timeSays, whenOf } from '#core/when'
import { userZone } from '#core/zone'
import { createOptions104 } from '#render/reply-options'
import { addressesSaid } from '#rules/asks/address-said'
import { watchIn } from '#rules/asks/watch-asks'
import { tongueOf } from '#rules/language/languages'
import { recordOf } from '#rules/record'
import { mailsIn, nameOf, ownerOf, peopleIn } from '#rules/records/mails'
import { serviceName } from '#rules/services'
import { textOf } from '#rules/text'
import { clockText } from '#rules/time/calendar'
import { departureOf, nextFlight, nextFlightIn, type ServiceWatch, troubleAtStart } from '#rules/time/service-watches'
import { watchedEvery } from '#rules/time/watched-pages'
import { dayOfList } from '#schedule/day-asked-for'
import { keepReminders } from '#schedule/reminders'
import { scheduleSays } from '#schedule/says'
import { type Asked, nameOfOrder } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { asOutlookSearches, looksInOutlook } from '#understand/branches/mail-outlook'
import { addresseeOf } from '#understand/branches/mail-people'
import { howTold } from '#understand/branches/watch-how'
import { newsWatched } from '#understand/branches/watch-news'
import { refuseInTemporary } from '#understand/branches/which-record'
import { eachSayingOf, sayingOf } from '#wishes/patterns'
import { type Piece, said, says } from '#wishes/said'
import { flightWatched, servicesMeant, servicesNamed } from '#wishes/services'

const theOrMy = `(?:(?:${sayingOf('theOrMy')})\\s+)?`
/** "From the landlord", "vom Vermieter", "de mi hermana" */
const sender = new RegExp(
  `(?<!\\p{L})(?:${sayingOf('sentBy')})\\s+(?!${sayingOf('noSender')})${theOrMy}([^,;:!?]+)`,
  'iu',
)
/** "Mail about the invoice", "something about my visa" */
const subject = new RegExp(`(?:${eachSayingOf('mailAbout')})\\s*${theOrMy}([^,;:!?]+)`, 'iu')
const title = new RegExp(`^(?:${sayingOf('titles')})\\.?$`, 'iu')

/** A name may have several words, and whoever has none is called by one. */
function nameAfter(form: RegExp, text: string): string {
  const words = (form.exec(text)?.[1] ?? '').split(/\s+/).filter((word) => word && !title.test(word))
  const end = words.findIndex((word) => !/^\p{Lu}/u.test(word))
  return words
    .slice(0, end < 0 ? undefined : Math.max(1, end))
    .join(' ')
    .replace(/\.$/, '')
}

const isWriting = ({ marks }: Piece) => (['auto', 'mail', 'wrote', 'reply'] as const).some((mark) => marks.has(mark))

/** "When my landlord emails me", "cuando escriba Anna": whoever is named right before it, or else right behind. */
function writerIn(text: string): string {
  const { pieces } = said(text)
  const at = pieces.findIndex((piece, place) => isWriting(piece) && isName(pieces[place - 1]))
  const first = pieces.slice(0, Math.max(0, at)).findLastIndex((piece) => !isName(piece)) + 1
  if (at > 0) return textOfPieces(pieces.slice(first, at))
  const [next, ...others] = pieces.slice(pieces.findIndex(({ marks }) => marks.has('auto') || marks.has('reply')) + 1)
  // "Mi casero" is one word behind that, and a name has several.
  if (next?.marks.has('own') && isName(others[0])) return others[0]!.text
  const behind = next ? [next, ...others] : []
  const end = behind.findIndex((piece) => !isName(piece) || !isCalled(piece))
  return behind.length < pieces.length ? textOfPieces(behind.slice(0, end < 0 ? undefined : end)) : ''
}

const isName = (piece: Piece | undefined) => piece !== undefined && piece.marks.size === 0
const isCalled = ({ text }: Piece) => /^\p{Lu}/u.test(text)
const textOfPieces = (pieces: readonly Piece[]) => pieces.map(({ text }) => text).join(' ')

/** Of what a model has written into the columns of its order, one that holds nothing but a name: "landlord", "mail: Anna". */
function nameAlone(columns: string): string {
  const names = columns.split(', ').map((column) => {
    const pieces = said(column).pieces.filter(({ marks }) => !marks.has('little') && !marks.has('end'))
    const others = pieces.filter((piece) => !isWriting(piece))
    return others.length === pieces.length || others.every(isCalled) ? others : []
  })
  return textOfPieces(names.find((pieces) => pieces.length > 0 && pieces.length < 4 && pieces.every(isName)) ?? [])
}

/** The user's words and the model's order may each hold more than the name: where they agree, that is it. */
function writerOf(text: string, ordered: string): string {
  const writer = writerIn(text)
  const isAgreed = writer !== '' && ordered.toLowerCase().includes(writer.toLowerCase())
  return (!isAgreed && ordered && nameAlone(ordered)) || writer
}

/** What is to be looked up, and whose mail is meant, as it was said. */
export type Watched = ServiceWatch & { who?: string }

/** What an order to watch wants looked up at a connected service. Nothing for a page. */
export function serviceWatched(asked: Asked): Watched | null {
  const { text, said: telling, understanding } = asked
  const { watchTarget: target = '' } = understanding.schedule105 ?? {}
  const tell = scheduleSays(telling)
  const tongue = tongueOf(telling)
  const [site = ''] = target.split(', ')
  const ident = flightWatched(text) || flightWatched(target) || flightWatched(site)
  if (ident) {
    const next = nextFlightIn(`${text} ${target}`, ident)
    return {
      ...{
        service: 'flightaware',
        op: 'getFlight',
        params: { ident },
        change: 'flight',
        label: tell('watch.flight', { ident }),
      },
      ...{ tongue, ...(next && { connecting: { ident: next, departAt: '' } }) },
    }
  }
  const [repository] = repositoriesIn(text)
  if (
    repository &&
    connState76('github') === 'connected' &&
    servicesMeant(text, [{ id: 'github', name: 'GitHub' }])[0]
  ) {
    const isPull = /pull|\bprs?\b/i.test(text)
    const name = `${repository.owner}/${repository.repo}`
    const label = isPull ? tell('watch.pulls', { place: name }) : tell('watch.issues', { place: name })
    return {
      ...{ service: 'github', op: isPull ? 'listPulls' : 'listIssues', params: { ...repository } },
      ...{ change: 'any', label, tongue },
    }
  }
  const news = newsWatched(asked)
  // A new message on Facebook is no mail.
  const isNamed = news?.op !== 'searchMessages' && servicesNamed(`${text} ${target}`).length > 0
  return (isNamed ? news : null) ?? mailWatched(asked, target, tongue) ?? news
}

/** Mail of somebody, about something, or all of it. */
function mailWatched({ text, said: telling, understanding }: Asked, target: string, tongue: string): Watched | null {
  const tell = scheduleSays(telling)
  const isOrdered = target !== '' && target !== text
  const about = nameAfter(sender, text) ? '' : nameAfter(subject, text)
  const writer =
    nameAfter(sender, text) ||
    (isOrdered && nameAfter(sender, target)) ||
    (about ? '' : writerOf(text, isOrdered ? target : ''))
  const isOutlook = connState76('gmail') !== 'connected' && connState76('outlook') === 'connected'
  const isThere = isOutlook || connState76('gmail') === 'connected'
  // Each by itself: a model may write in another language than the user.
  const isMail = [text, target].some(
    (part) =>
      servicesMeant(part, [{ id: 'gmail', name: 'Gmail' }]).length > 0 ||
      (isThere && writer !== '' && says(part, 'auto', 'wrote', 'reply')),
  )
  // "Mail me when the page changes" watches no mailbox.
  const isOfPage = () => watchIn(text, Date.now(), userZone()).isHere || addressesSaid(`${text} ${target}`).length > 0
  if (understanding.watchOrder || !isMail || (!writer && !isThere && isOfPage())) return null
  const label = writer
    ? tell('watch.mailOf', { who: writer })
    : about
      ? tell('watch.mailAbout', { words: about })
      : tell('watch.allMail')
  // Outlook looks into its inbox unless it's told otherwise.
  const inbox = isOutlook ? about : `in:inbox ${about}`.trim()
  const q = writer ? fromNamed(writer, isOutlook) : inbox
  const service = isOutlook ? 'outlook-mail' : 'gmail'
  const mail = { service, op: 'searchMessages', params: { q }, change: 'any', label, tongue } as const
  return writer ? { ...mail, who: writer } : mail
}

function fromNamed(who: string, isOutlook: boolean): string {
  const words = who.split(' ')
  if (isOutlook) return words.map((word) => `from:${word}`).join(' AND ')
  return `from:${words.length > 1 ? `(${who})` : who}`
}

/**
 * "My landlord" has an address, and maybe no mail that says "landlord". Who has written under this name is meant by it;
 * otherwise it is looked up as for a mail that is sent. Null where nobody is found, or the user has gone on.
 */
async function withSender(chat: Chat, watch: Watched, found: unknown): Promise<Watched | 'unknown' | null> {
  const { who = '' } = watch
  const senders = mailsIn(recordOf(found).messages).flatMap(({ from }) => peopleIn(from))
  if (new Set(senders.map(ownerOf)).size === 1) return watch
  const person = peopleIn(who)[0] ?? (await addresseeOf(chat, who))
  if (!person) return null
  if ('unknown' in person) return senders.length > 0 ? watch : 'unknown'
  noteNames(chat, nameOf(person))
  return { ...watch, label: watch.label.replace(who, nameOf(person)), params: { q: `from:${person.address}` } }
}

const tileOf = (service: string) => serviceTile112(service) || service

/** Watches something at a connected service. It is read at once, so that the user hears whether that works. */
export async function watchService(asked: Asked, given: Watched): Promise<Dispatch> {
  const { chat, said: telling } = asked
  const { service, op, change } = given
  const tell = scheduleSays(telling)
  const refused = await refuseInTemporary(asked, 'create', [])
  if (refused) return refused
  const how = howTold(asked, false)
  if (typeof how === 'string') return say(chat, how)
  if (!connBgSyncAllowed74(tileOf(service))) return say(chat, tell('watch.noBackground', { what: given.label }))
  const spec = moduleWith(service, op)?.opSpec(service, op)
  if (spec && permissionValue(connectorRecord(tileOf(service)), spec.perm) === 'deny')
    return say(chat, tell('watch.readingOff', { what: given.label, name: serviceName(service) }))
  const { ok, result, error } = await connectorCall(service, op, given.params)
  if (!ok) {
    const isToConnect = error === 'not_connected' && change !== 'flight'
    return say(chat, whyNot(given, telling, error), isToConnect ? howToConnect(tileOf(service), telling).fields : {})
  }
  const found = given.who ? await withSender(chat, given, result) : given
  if (!found) return { handled: true }
  if (found === 'unknown') return say(chat, tell('watch.unknownSender', { who: given.who }))
  const { who: _, connecting: next, ...watch } = found
  const { label, params } = watch
  const isFlight = change === 'flight'
  // Where only the number was still missing, the order itself stands before it.
  const [day = null] = [asked.text, asked.understanding.schedule105?.watchTarget ?? '']
    .map((part) => isFlight && dayOfList(withoutFlights(part, [textOf(params.ident), next?.ident])))
    .filter((one) => one !== null && one !== false)
  const flight = isFlight ? nextFlight(result, Date.now(), day) : undefined
  if (isFlight && !flight) return say(chat, tell('watch.notListed', { flight: label, isDay: day !== null }))
  const departAt = flight && next ? await departureAfter(next.ident, flight) : ''
  const kept: ServiceWatch = {
    ...watch,
    ...(flight && { departAt: departureOf(flight) }),
    ...(next && departAt && { connecting: { ident: next.ident, departAt } }),
  }
  const extra = { chatId: how.chat.id, watch: kept, quietHours: how.quietHours }
  const rule = { kind: 'interval', every_minutes: watchedEvery[change] } as const
  const task = { kind: 'watch', rule, text: tell('watch.task', { what: label }), chatId: how.chat.id }
  const watches = [kept, ...inOtherMailbox(kept)].map((watch) => ({
    ...{ ...task, extra: { ...extra, watch }, askedBy: nameOfOrder(asked) },
  }))
  const saved = await keepReminders(watches, 'watch')
  const { localId, isKept } = saved[0]!
  const isOnServer = saved.every((one) => one.isOnServer)
  if (!isKept) return say(chat, tell('noRoom'))
  const lines = flight
    ? [
        flightLine(flight, textOf(params.ident), telling),
        tell('watch.flightNews', { connection: departAt && next?.ident }),
        next && !departAt && tell('watch.noConnection', { ident: next.ident }),
        troubleAtStart(kept, result, timeSays({ tongue: kept.tongue ?? 'en' })),
      ]
    : [tell('watch.watching', { what: label, when: whenOf(rule, telling) })]
  const line = [...lines, ...how.lines, !isOnServer && tell('watch.hereAlone'), !flight && tell('watch.toEnd')]
    .filter(Boolean)
    .join(' ')
  return say(chat, line, { reminderId: localId, ...(flight && reminderBefore(flight, label, telling)) })
}

/** People write to whichever address they have. */
function inOtherMailbox(watch: ServiceWatch): ServiceWatch[] {
  const isMail = watch.service === 'gmail' && watch.op === 'searchMessages'
  const params = isMail && looksInOutlook(true) && asOutlookSearches(textOf(watch.params.q))
  return params ? [{ ...watch, service: 'outlook-mail', params }] : []
}

/** Their numbers are no hours. */
const withoutFlights = (text: string, idents: readonly (string | undefined)[]) =>
  idents.reduce<string>(
    (left, ident) => (ident ? left.replace(new RegExp(`${ident.slice(0, 2)}\\s?${ident.slice(2)}`, 'i'), '') : left),
    text,
  )

/** When the connecting flight leaves that comes after this one has landed. Empty where its service doesn't know it yet. */
async function departureAfter(ident: string, first: Readonly<Record<string, unknown>>): Promise<string> {
  const { ok, result } = await connectorCall('flightaware', 'getFlight', { ident })
  const from = Date.parse(textOf(first.scheduled_in)) || Date.parse(departureOf(first))
  const next = ok ? nextFlight(result, from, { from, to: from + 48 * 3_600_000 }) : undefined
  return next ? departureOf(next) : ''
}

function whyNot({ change, label, service, params }: Watched, telling: string, error?: string): string {
  const tell = scheduleSays(telling)
  const isAway = error === 'not_connected'
  if (change === 'flight')
    return isAway ? tell('watch.noFlightService') : tell('watch.noFlight', { ident: textOf(params.ident) })
  return isAway
    ? `${tell('watch.notYet', { what: label })} ${howToConnect(tileOf(service), telling).line}`
    : tell('watch.noLook', { what: label })
}

function flightLine(flight: Readonly<Record<string, unknown>>, ident: string, telling: string): string {
  const [from, to] = [flight.origin, flight.destination].map((place) => textOf(recordOf(place).code ?? place))
  const departure = Date.parse(departureOf(flight))
  const leaves = Number.isFinite(departure) ? momentOf(departure, telling) : ''
  const route = from && to ? `${from} → ${to}` : ''
  return scheduleSays(telling)('watch.watchingFlight', { ident, route, leaves })
}

function reminderBefore(flight: Readonly<Record<string, unknown>>, label: string, telling: string) {
  const early = Date.parse(departureOf(flight)) - 30 * 60_000
  if (!(early > Date.now())) return {}
  const tell = scheduleSays(telling)
  return createOptions104([
    { label: tell('watch.remindBefore'), text: tell('watch.remind', { when: timeOf(early), flight: label }) },
  ])
}

/** "2026-12-28 09:30", as a reminder is ordered in any language. */
const timeOf = (time: number): string => clockText(time, userZone())
