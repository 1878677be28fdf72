/*
 * Answers one question from several connected services at once. The span of time is worked out
 * first, then the sources are split by whether they may be read, and leave is asked where it is
 * needed. What the open ones return, joined for plans by the app's own reminders and tasks,
 * becomes either one list in order of time or one section for each service. What was not read is
 * told at the end, and the post carries fields that say where its content came from.
 */
import { askOnce74 } from '#chats/ask-once'
import type { Teller } from '#chats/messages/message-fields'
import { postAssistant20 } from '#chats/post'
import { askAll, type Connected, connectedFor, type Told } from '#connectors/reads/ask-all-services'
import type { Entry, Span } from '#connectors/reads/messages-plans-figures'
import { connBgSyncAllowed74 } from '#connectors/records'
import { tongueFor } from '#core/says'
import { state } from '#core/state'
import { agoOf, dayWordsOf, timeSays } from '#core/when'
import { userZone } from '#core/zone'
import { dueWithin, isOpen } from '#memory/lists/to-dos'
import { holdsWordsOfFile } from '#memory/records-for-question'
import { literal } from '#rules/language/literal'
import { wordsShared } from '#rules/language/titles'
import { whenWord } from '#rules/records/mails'
import type { Across } from '#rules/services'
import { cut, inQuotes, shortenTitle } from '#rules/text'
import { addDays, dayOf, instantIn, partsIn } from '#rules/time/calendar'
import { comingIn, monthAheadIn, periodIn } from '#rules/time/periods'
import { dayOfList } from '#schedule/day-asked-for'
import { comingWithin, openTasks } from '#schedule/tasks'
import { settingsSays } from '#settings/says'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { writersShown } from '#understand/branches/mail-people'
import { type UnderstandSays, understandSays } from '#understand/says'
import { saying } from '#wishes/patterns'

/** One question, answered from all the services that may know something of it, with what was left out. */
export async function tellAcross({ chat, text, said, background, generation }: Asked, kind: Across): Promise<Dispatch> {
  const all = connectedFor(kind)
  const says = understandSays(said)
  if (all.length === 0) return say(chat, says(`across.nothingThere.${kind}`))
  const span = spanIn(kind, text, said)
  // In the background a source also needs connBgSyncAllowed74 for its tile. One that is held back
  // is in neither list below and ends up among the closed.
  const isHeldBack = ({ tile }: Connected) => background && !connBgSyncAllowed74(tile)
  const open = all.filter((source) => source.may === 'allow' && !isHeldBack(source))
  const asking = all.filter((source) => source.may === 'ask' && !isHeldBack(source))
  // One question covers all that must ask. In the background it isn't put, and those sources stay
  // closed.
  if (asking.length > 0 && !background && (await mayLook(chat, asking, said))) open.push(...asking)
  generation.doing = `Looking into ${listOfNames(open)}…`
  const told = await withWriters(await askAll(open, span, generation.controller.signal))
  const own = kind === 'plans' ? await ownPlans(text, span, said) : []
  // Cleared before the check for a stop, so that a stopped turn doesn't go on showing it.
  generation.doing = undefined
  if (generation.stopped) return { handled: true }
  // Taken only now that open may have grown, or sources the user has just let in would be listed
  // as not read.
  const closed = all.filter((source) => !open.includes(source))
  const lines = [
    ...(kind === 'plans'
      ? planLines([...told, ...own], { ...span, isWhole: closed.length === 0 }, said)
      : sectionLines(told, span, said)),
    leftOut(told, closed, says),
  ]
  chat.accountsRead = true
  const held = told.flatMap(({ entries }) => entries.filter(({ heldBy }) => heldBy))
  // One teller for each pair of isTask and holder: three events held by one address give one
  // entry, a task and an event of the same holder give two.
  const of = [...new Map(held.map((one) => [`${one.isTask} ${one.heldBy}`, tellerOf(one)])).values()]
  // The fields below are drawn from told, not from own, so the app's reminders never count as read
  // from a service.
  await postAssistant20(chat, lines.filter(Boolean).join('\n\n'), {
    outsideText: true,
    across: kind,
    readFrom: told.filter(({ trouble }) => !trouble).map(({ service }) => service),
    mails: told.flatMap(({ entries }) => entries.flatMap(({ mail }) => mail ?? [])),
    // A model that reads the list later can't tell them from the user's own.
    ...(of.length > 0 && { hadRead: { of } }),
  })
  return { handled: true }
}

/**
 * A holder with an @ in it is taken for an address and makes an invitation; any other is passed on
 * as a name in quotes.
 */
function tellerOf({ heldBy: by = '', isTask }: Entry): Teller {
  if (isTask) return { kind: 'task', by }
  return by.includes('@') ? { kind: 'invitation', by } : { name: inQuotes(by) }
}

async function withWriters(told: readonly Told[]): Promise<Told[]> {
  // The mails of all services are looked at together in one call; entries without a mail stay as
  // they are.
  const writerOf = await writersShown(told.flatMap(({ entries }) => entries.flatMap(({ mail }) => mail ?? [])))
  const withWriter = (entry: Entry) => (entry.mail ? { ...entry, who: writerOf(entry.mail.from) } : entry)
  return told.map((one) => ({ ...one, entries: one.entries.map(withWriter) }))
}

/** Without a word for it, today is meant. */
function spanIn(kind: Across, text: string, said: string): Span & { name: string; isDay: boolean } {
  const [now, zone] = [Date.now(), userZone()]
  const [today, says] = [partsIn(now, zone), timeSays(said)]
  // Adds calendar days and then takes midnight in the user's zone, so a day of 23 or 25 hours
  // still ends at midnight.
  const startOf = (day: string, later: number) => instantIn({ ...addDays(dayOf(day)!, later), h: 0, mi: 0 }, zone)
  // The month ahead is tried only when the text names no day; otherwise null lets dayOfList decide
  // below.
  const ahead = () => comingIn(text, today, says) ?? (dayOfList(text) ? null : monthAheadIn(text, today, says))
  const period = kind === 'plans' ? ahead() : periodIn(text, today, says)
  const day = kind === 'plans' && !period ? dayOfList(text) : null
  if (day) return { ...day, isDay: true, name: dayWordsOf(day.from, said) }
  const { from, to, name } = period ?? periodIn('today', today, says)!
  // The last day of a period is included, so the end is the start of the day after. From Monday to
  // Monday gives Monday 00:00 up to Tuesday 00:00, and isDay is true.
  return { from: startOf(from, 0), to: startOf(to, 1), isDay: from === to, name }
}

async function mayLook(chat: Asked['chat'], asking: readonly Connected[], said: string): Promise<boolean> {
  const says = understandSays(said)
  const buttons = [
    { id: 'allow', label: says('look') },
    { id: 'deny', label: says('no') },
  ]
  const text = says('mayLook', { names: listOfNames(asking, said) })
  // Anything but a press on the first button counts as no.
  return (await askOnce74(chat, { kind: 'across-read', text, buttons })) === 'allow'
}

const listOfNames = (named: readonly { name: string }[], said = '') =>
  new Intl.ListFormat(tongueFor(said)).format(new Set(named.map(({ name }) => name)))

/** What the app itself is to remind of stands among the rest. */
async function ownPlans(text: string, span: Span, said: string): Promise<Told[]> {
  const says = understandSays(said)
  const { tasks } = await openTasks()
  // When the app looks at something is no plan of the user's.
  const planned = tasks.filter(({ kind }) => kind !== 'watch')
  // "Pay the fee at zorg.example" is no task of the user's where a file has brought it.
  const whence = (kind: string, title: string) =>
    holdsWordsOfFile(`${kind} ${title}`) ? { more: settingsSays(said)('ofBackup') } : {}
  const entries = comingWithin(planned, span).map(({ at, title }) => ({
    at,
    what: title,
    ...whence('Reminder', title),
  }))
  const own = { service: '', isPart: false }
  // A due date has no hour. It is placed at midnight in the user's zone, and isWholeDay keeps
  // planLines from showing 00:00.
  const due = dueWithin(state.tracked104, span).map(({ title, due }) => ({
    at: instantIn({ ...dayOf(due)!, h: 0, mi: 0 }, userZone()),
    what: title,
    isWholeDay: true,
    ...whence('Task', title),
  }))
  const isNow = span.from <= Date.now() && Date.now() < span.to
  // Open tasks without a day join only if the span holds the present moment and the wording asks
  // for tasks.
  const anyDay = isNow && asksForTasks.test(text) ? state.tracked104.list.filter((one) => isOpen(one) && !one.due) : []
  // At most ten without a day follow those that are due. With 12 of them, two are left out and
  // isPart makes the answer say that there are more.
  const toDo = [
    ...due,
    ...anyDay.slice(0, mostOfAnyDay).map(({ title }) => ({ what: title, ...whence('Task', title) })),
  ]
  // The reminders are handed on even when empty, so an answer that finds nothing still names them
  // among what was read.
  return [
    { ...own, name: says('across.reminders'), entries },
    ...(toDo.length > 0
      ? [{ ...own, name: says('across.tasks'), entries: toDo, isPart: anyDay.length > mostOfAnyDay }]
      : []),
  ]
}
/** "What do I have to do today?" wants also those without a day, and "What's on today?" the calendar. */
const asksForTasks = saying('tasksOfDay')
const mostOfAnyDay = 10

interface Looked {
  name: string
  isDay: boolean
  /** All that may know of a plan was asked. */
  isWhole: boolean
}

function planLines(told: readonly Told[], { isDay, name, isWhole }: Looked, said: string): string[] {
  const says = understandSays(said)
  const all = told.flatMap(({ entries, name }) => entries.map((entry) => ({ ...entry, from: name })))
  const read = told.filter(({ trouble }) => !trouble)
  if (all.length === 0) {
    // What couldn't be read may hold the one thing that nobody should miss.
    const none = isWhole && read.length === told.length ? 'noPlans' : 'unsurePlans'
    // One closed source or one failed reading is enough for the unsure wording.
    const line = says(`across.${none}`, { when: name, names: listOfNames(read, said) })
    return read.length > 0 ? [line, ...formerly(told, said)] : []
  }
  // Entries without a time, such as tasks for any day, sort to the end.
  const at = ({ at = Number.MAX_VALUE }: Entry) => at
  const inOrder = all.sort((one, other) => at(one) - at(other) || Number(other.isWholeDay) - Number(one.isWholeDay))
  // “Dentist is cancelled”, beside the user's own dentist: whoever holds that one may call it so at any time.
  const isOfOther = ({ what, heldBy = '' }: Entry) =>
    heldBy.includes('@') && all.some((one) => one.heldBy !== heldBy && wordsShared(what, one.what) > 0)
  const lines = inOrder.map((entry) => {
    const { what, at, isWholeDay, more, invitedBy, heldBy, from } = entry
    // Without a calledBy of its own, an entry names its holder only if that is an address and the
    // title shares a word with an entry held by somebody else, or by nobody.
    const calledBy = entry.calledBy || (isOfOther(entry) && heldBy)
    const hour = at && !isWholeDay ? hourOf(at) : ''
    // Within a single day the hour is enough; a longer span names the day as well. An entry for
    // the whole of a single day shows neither, and the colon goes too.
    const when = [isDay || !at ? '' : dayWordsOf(at, said), hour].filter(Boolean).join(', ')
    const invited = invitedBy
      ? says('across.invited', { who: literal(cut(invitedBy, 80)) })
      : literal(cut(calledBy || '', 80))
    const about = [invited, more && literal(cut(more, 80)), from].filter(Boolean).join(' · ')
    // The title is cut before literal adds its backslashes, so a cut can't split an escaped
    // character. An empty title is told as busy.
    return `- ${when && `${when}: `}**${literal(cut(what, 120)) || says('across.busy')}** — ${about}`
  })
  return [says('across.planned', { when: name }), [...lines, ...partly(told, says)].join('\n'), ...formerly(told, said)]
}

/** Nobody should take an old answer for how it stands now, least of all "nothing". */
const formerly = (told: readonly Told[], said: string) =>
  told.flatMap(({ name, savedAt }) =>
    savedAt ? [understandSays(said)('across.away', { name: literal(name), ago: agoOf(savedAt, said) })] : [],
  )

/**
 * The moment itself is passed as the present one too, so a plan for tomorrow is shown as 08:30.
 */
const hourOf = (at: number) => whenWord(at, at, userZone())

function sectionLines(told: readonly Told[], { name }: { name: string }, said: string): string[] {
  const says = understandSays(said)
  const some = told.filter(({ entries }) => entries.length > 0)
  // A service with trouble is kept out, since nothing is known of it; leftOut names it instead.
  const none = told.filter(({ entries, trouble }) => entries.length === 0 && !trouble)
  // Runs on across the sections in the order of the posted mails, so a later “the first one” finds
  // its mail. Two mails in one service and one in the next give 1, 2 and 3; other entries get a
  // dash and no number.
  let place = 0
  const sections = some.map(({ name, entries, savedAt }) => {
    const age = savedAt ? says('across.awaySection', { ago: agoOf(savedAt, said) }) : ''
    const lines = entries.map((entry) => {
      if (entry.mail) place += 1
      return `${entry.mail ? `${place}.` : '-'} ${entryLine(entry, says)}`
    })
    return `**${literal(name)}**${age}\n\n${lines.join('\n')}`
  })
  const nothing = none.length > 0 ? [says('across.nothing', { when: name, names: listOfNames(none, said) })] : []
  // Sections with entries carry their age in the heading, so only the empty ones need a line from
  // formerly.
  return [
    ...(some.length > 0 ? [says('across.everywhere', { when: name })] : []),
    ...sections,
    ...partly(told, says),
    ...nothing,
    ...formerly(none, said),
  ]
}

function entryLine({ what, who, at, more, link, comments: count }: Entry, says: UnderstandSays): string {
  const when = at ? whenWord(at, Date.now(), userZone()) : ''
  const name = who && literal(cut(who, 120))
  const head = [name && `**${link ? `[${name}](${link})` : name}**`, when].filter(Boolean).join(' · ')
  const text = literal(cut(what, 300)) || says('mail.noSubject')
  // The longer text wins over the number of comments, and a count of 0 is dropped by the filter
  // below.
  const besides = more ? literal(shortenTitle(more, 140)) : count && says('across.comments', { count })
  return [[head, text].filter(Boolean).join(': '), besides].filter(Boolean).join(' — ')
}

/**
 * The count is of the entries handed over, not of all that exist.
 */
const partly = (told: readonly Told[], says: UnderstandSays) =>
  told.filter(({ isPart }) => isPart).map(({ name, entries }) => says('across.more', { name, count: entries.length }))

/**
 * For closed sources, anything but deny reads as not allowed: a question answered with no, but
 * also a source held back in the background. With nothing left out the result is empty, and
 * tellAcross drops it before joining.
 */
function leftOut(told: readonly Told[], closed: readonly Connected[], says: UnderstandSays): string {
  const lines = [
    ...told.flatMap(({ name, trouble, error = '' }) =>
      trouble ? `- ${name}: ${says.oneOf('across.trouble', error, { text: trouble })}` : [],
    ),
    ...closed.map(
      ({ name, may }) => `- ${name}: ${may === 'deny' ? says('across.readingOff') : says('across.notAllowed')}`,
    ),
  ]
  return lines.length > 0 ? `${says('across.notRead')}\n\n${lines.join('\n')}` : ''
}
