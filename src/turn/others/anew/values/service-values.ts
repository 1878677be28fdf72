import { latestAnswer } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { parseModelJson } from '#rules/answers/replies'
import { beforeWhat, isDayBefore, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { toldTongue } from '#rules/language/languages'
import { listed } from '#rules/phrases'
import { recordOf } from '#rules/record'
import { namesUnit } from '#rules/records/amounts'
import { begunLarge, textOf } from '#rules/text'
import { dayOf, dayText, wallText, wallTimeOf } from '#rules/time/calendar'
import { timesInEnglish } from '#rules/time/days-elsewhere'
import { isSameOnDial } from '#rules/time/said-time'
import { eachClause, lastRead } from '#turn/orders/as-read'
import { asPointed, gaps, hasGap, isPointing, isThat } from '#turn/others/anew/gaps'
import { heardIn, isShown, type Line, seenHere, sentencesThere } from '#turn/others/anew/read-here'
import type { Filler } from '#turn/others/anew/values/fill-text'
import { holdsDataOfOther } from '#turn/others/anew/values/of-other-letter'
import { closest } from '#turn/others/anew/values/parts-read'
import { momentOf, timesTold } from '#turn/others/anew/values/time-read'
import { wordsOf } from '#turn/others/anew/which-line/line-said'
import { type EventTold, timeOfEvent } from '#turn/others/anew/which-line/lines-meant'
import { withoutTimes } from '#turn/others/data-in-texts'
import { isNowhere } from '#turn/others/data-unread'
import { withoutLinks } from '#turn/others/links-apart'
import {
  areFiguresIn,
  hasReadNew,
  isAnyIn,
  isMostSaid,
  namingIn,
  type Reading,
  tellingIn,
} from '#turn/others/of-own-words'
import { placeRead, wantsMoney } from '#turn/others/read-where'
import { withPlace } from '#understand/place-read'
import type { Written } from '#wishes/blocks'
import { meansTold } from '#wishes/pointing'
import { says } from '#wishes/said'
import type { Found } from '#wishes/wish'

/** Whom it goes to, and into whose list or calendar, the user has said, or it is their own. */
const texts = listed('title, event, task, name, subject, summary, text, body, content, notes, description, location')
const times = listed('start, end, due, date')
/** What is said at length, there or to others. */
const atLength = listed('text, body, content, notes, description, message, caption')
const cells = listed('row, rows, values, fields')
const isTold = (name: string): boolean => texts.includes(name) || times.includes(name)

const titles = listed('title, event, task, name, summary')
/** "Add the concert to my calendar": it stands there as “Concert”. */
const calledAlone = (title: string): string => begunLarge(title.replace(article, ''))
const article = /^(?:the|my|der|die|das|den|mein\p{L}*|el|la|los|las|mi|le|les|mon|ma|il|lo|i|o|os|as)\s+(?=\p{L})/u
const plainWords = (text: string): string => (text.match(/(?<!\S)[\p{L}'’-]+(?!\S)/gu) ?? []).slice(0, 4).join(' ')

/**
 * "Comment there": which issue that is, the user has said, or has just read in the answer. Nobody is written to or called who only stands there.
 */
function isPointedOut(value: string, said: string, chat: Chat): boolean {
  const isHeard = (text: string) => wordsOfId(text).includes(value.replace(/^#/, ''))
  // "The one about the map", of “the map (#7)” and “the login (#12)”
  const numbered = heardIn(chat)
    .split(eachClause)
    .filter((clause) => /#?\d/.test(clause))
  const isOne = !/^#?\d+$/.test(value) || isThat(said) || isHeard(closest(asPointed(said), numbered))
  return isHeard(heardIn(chat)) && isOne && !/\d{6}/.test(value)
}
const wordsOfId = (text: string): readonly string[] => text.match(/[\p{L}\p{N}_-]+(?:\.[\p{L}\p{N}_-]+)*/gu) ?? []

/** "Put the appointment in my calendar": weeks later, “Appointment with Dr Vega” tells more, and the user has read each word of it. */
function nameAsRead(own: string, first: string, chat: Chat): string {
  const words = tellingIn(own)
  const isOfIt = words.length < 2 && (words.length === 0 || isAnyIn(words, first))
  return isOfIt && !/\d/.test(first) && first.length <= longestName && isShown(first, chat) ? first : ''
}
const longestName = 60

/** “Clinic, pay 50 euros”, where nobody has told of these */
function withoutUntold(title: string, turn: Reading): string {
  const known = title.split(eachClause).filter((clause) => !isNowhere(clause, turn))
  return known.join('').replace(/[\s,;]+$/, '') || title
}

/**
 * "Put that one in my calendar", of the dentist at 9: a model may take the name from another line of the same file. Where the letter has put its hour right
 * as well, or it names somebody of whom nothing was said, the event is called as that line calls it.
 */
function nameOfEvent(
  title: string,
  { line, others }: EventTold = { others: [] },
  isMoved: boolean,
  turn: Reading,
): string {
  const words = tellingIn(title)
  const isIn = ({ asked, text }: Line) => isAnyIn(words, `${asked}\n${text}`)
  if (!line || isIn(line) || words.length === 0) return title
  const heard = seenHere(turn.chat)
  // Of another line of a file, where it is told of another hour.
  const called = sentencesThere(turn).filter((one) => isAnyIn(words, one))
  const isOfOther = called.length > 0 && called.every((one) => !areFiguresIn(line.time ?? line.text, one))
  const isNew = !isAnyIn(words, heard) && (isMoved || (toldTongue(title) !== 'de' && aName.test(title)))
  const told = withoutTimes(timesInEnglish(line.text).text)
    .replace(beforeTime, ';')
    .replace(/\s*;\s*/g, ' ')
    .replace(/^[\s,.。]+|[\s,.。]+$/g, '')
  // “At 11, 14 euros”, said to "When is the museum open?", has no name of its own.
  const isNamed = tellingIn(told).some((word) => !/\d/.test(word) && !namesUnit(word))
  const [asked = ''] = (withoutLinks(line.asked).match(/[\p{L}\p{M}]+/gu) ?? [])
    .filter((word) => wordsOf(word).length > 0)
    .toSorted((one, other) => other.length - one.length)
  const isStrange = isOfOther || isNew
  const name = isNamed ? told.replace(/^\p{Lu}(?=\p{Ll}*\s)/u, (first) => first.toLowerCase()) : isStrange && asked
  return (others.some(isIn) || isStrange) && name ? calledAlone(name) : title
}
/** “Om ; bij de club” */
const beforeTime = /(?:(?<!\p{L})\p{L}?\p{Ll}{1,2}[\s;]+)+;/gu
const aName = /\s\p{Lu}\p{L}/u

type Values = Readonly<Record<string, unknown>>
export const valuesOf = (values = ''): Values => recordOf(parseModelJson(values))
export const titleOf = ({ values }: Found): string =>
  textOf(Object.entries(valuesOf(values)).find(([name]) => titles.includes(name))?.[1])

/** "Saturday", of a fair next week */
const isDayAlone = (time: string): boolean => {
  const day = hasGap(time) ? null : wholeTime(time)
  return day !== null && day.said.weekdays !== undefined && !day.said.clock
}

/** When a new event begins, the letter says, before any day that a model has written. What the user has said themselves, or what was looked up just now, stays. */
function startTold(own: Values, read: Values, said: string, turn: Reading): { start: unknown; event?: EventTold } {
  const [time, written, what] = [textOf(own.start), textOf(read.start), titleOf({ values: JSON.stringify(own) })]
  const isOpen = own.start === undefined || (hasGap(time) && !isBefore(asPointed(time)))
  const isOfDay = isDayAlone(time) && hasGap(what)
  const otherwise = isDayAlone(time) && !isOfDay ? time : read.start
  if (!(isOpen || isOfDay) || hasReadNew(turn)) return { start: otherwise }
  const order = {
    wish: { name: 'reminder' },
    found: { time: isOfDay ? `<${time}>` : time || '<it>', what },
  } as unknown as Written
  const event = timeOfEvent(order, { time: written, what: titleOf({ values: JSON.stringify(read) }) }, said, turn)
  const { line } = event
  const { days = [], clocks = [] } = (line && timesTold(line.time ?? line.text, undefined, line.asked)) || {}
  const at = wallTimeOf(momentOf(written))
  // “8:20 from platform 9”, of the trains of tomorrow
  const [day, clock = at] = [days[0] ? dayOf(days[0]) : clocks[0] ? at : null, clocks[0]]
  if (!day || !clock) return { start: isOfDay && !line ? time : otherwise, event }
  const isThen = at !== null && dayText(day) === dayText(at) && isSameOnDial(clock, at)
  return { start: isThen ? read.start : wallText({ ...day, h: clock.h, mi: clock.mi }), event }
}
/** Whether anybody has read when that event is. */
export const isEventTold = ({ values }: Found, first: Found, said: string, turn: Reading): boolean => {
  const { event } = startTold(valuesOf(values), valuesOf(first.values), said, turn)
  return event === undefined || event.line !== undefined
}
const isBefore = (time: string): boolean => isDayBefore(time) || beforeWhat(time) !== null

/** What a service takes. Before it changes anything there, the user sees it. */
export const valuesFrom: Filler = ({ value, first, order, own: said, turn }) => {
  const { chat } = turn
  const [own, read] = [valuesOf(value), valuesOf(first)]
  const isNew = /^(?:create|add)/i.test(order.found.op ?? '')
  const isEnd = /^(?:delete|remove|cancel)/i.test(order.found.op ?? '')
  // "Put it into my calendar": the place and the end belong to it.
  const isWhole = isNew && hasGap(textOf(Object.values(own)[0]))
  const { readFrom = [], ordered = '' } = latestAnswer(chat) ?? {}
  const isOfCalendar = readFrom.includes('gcal') || /^gcal\b/m.test(ordered)
  // Whoever is invited reads what it is called, and a mail may have put a code there.
  const isShared = Object.keys(own).some((name) => !isTold(name))
  // "Push it back", after an answer about the meeting: whoever has invited the user may have written there that "it" is the dentist. And no mail has
  // one deleted that nobody has spoken of.
  const spokenOf = isOfCalendar ? heardIn(chat) : seenHere(chat)
  // And no event is “it” of which nothing was said at all.
  const isStrange = (name: string) =>
    !isNew &&
    titles.includes(name) &&
    namingIn(asPointed(textOf(own[name]))).length === 0 &&
    !isAnyIn(namingIn(textOf(read[name])), seenHere(chat))
  const isOther = (name: string) =>
    isStrange(name) ||
    ((isOfCalendar || isEnd) && titles.includes(name) && !isWhole && !isMostSaid(textOf(read[name]), spokenOf))
  const mayFill = (name: string) =>
    name in read && !isOther(name) && (times.includes(name) || (!isShared && texts.includes(name)))
  const isMeant = (name: string) => !isTold(name) && isPointedOut(String(read[name] ?? ''), textOf(own[name]), chat)

  const { start, event }: ReturnType<typeof startTold> =
    isNew || hasGap(textOf(own.start)) ? startTold(own, read, said, turn) : { start: read.start }

  // The visit is at the clinic, and not where somebody else has moved to.
  const isOfOtherLetter = (name: string) =>
    holdsDataOfOther(textOf(read[name]), event?.line ? [event.line] : null, turn)
  /** What only the first order has */
  const isAdded = (name: string) =>
    // Whose repository it is belongs to its name.
    (isWhole && mayFill(name) && !isOfOtherLetter(name) && !(name === 'end' && start !== read.start)) ||
    (name === 'owner' && hasGap(textOf(own.repo)) && isMeant(name))

  const asSaid = (name: string) =>
    name === 'start' && isDayAlone(textOf(own[name]))
      ? start
      : isNew && titles.includes(name)
        ? (!isShared && nameAsRead(textOf(own[name]), textOf(read[name]), chat)) || calledAlone(textOf(own[name]))
        : own[name]

  /** Undefined where it says nothing: "When is “it”?" is no question, and "this" is a file that has a name. */
  function filled(name: string): unknown {
    if (name === 'start' && mayFill(name)) return start
    if (mayFill(name) || isMeant(name)) return name === 'end' && start !== read.start ? undefined : read[name]
    if ([...texts, ...cells].includes(name) && !isStrange(name) && isShown(read[name], chat)) return read[name]
    const isAllOpen = textOf(own[name]).replace(gaps, '').trim() === ''
    // Of a name that others read as well, only plain words are taken. "Take that out again" means what was just put there.
    const named = isShared && titles.includes(name) ? plainWords(textOf(read[name])) : ''
    const put = isOther(name) ? titleOf({ values: /\{.*\}/.exec(ordered)?.[0] }) : ''
    // "Post that" is no “that”.
    const told = atLength.includes(name) && isPointing(textOf(own[name])) ? lastRead(chat) : ''
    const text = (isAllOpen && (named || put || told)) || asPointed(textOf(own[name]))
    const isUnsaid =
      cells.includes(name) ||
      (times.includes(name) && timesIn(text).length === 0) ||
      (name === 'name' && meansTold(text))
    return isUnsaid ? undefined : text
  }

  const all = Object.fromEntries([
    ...Object.keys(read).flatMap((name) =>
      !(name in own) && isAdded(name) ? [[name, name === 'start' ? start : read[name]]] : [],
    ),
    ...Object.keys(own).map((name) => [name, hasGap(JSON.stringify(own[name])) ? filled(name) : asSaid(name)]),
  ])
  if (isNew)
    for (const name of titles)
      if (typeof all[name] === 'string')
        all[name] = withoutUntold(
          hasGap(textOf(own[name])) && !says(asPointed(textOf(own[name])), 'several')
            ? nameOfEvent(all[name], event, start !== read.start, turn)
            : all[name],
          turn,
        )
  return withPlaceTold(JSON.stringify(all), order.found, turn)
}

/**
 * Weeks later, what a stranger wants to have paid stands in the calendar, among the tasks or on a page like the user's own. Whoever is invited has to do
 * with neither.
 */
function withPlaceTold(values: string, { op = '' }: Found, turn: Reading): string {
  const all = valuesOf(values)
  const { attendees, ...others } = all
  const text = Object.values(others).map(textOf).join('\n')
  const isOfOthers = (all.start || ofOwn.test(op)) && !attendees && wantsMoney(text)
  const place = isOfOthers ? placeRead(text, turn) : ''
  if (!place) return values
  // Lists show the name alone.
  const name = told.find((one) => wantsMoney(textOf(all[one]))) ?? 'description'
  return JSON.stringify({ ...all, [name]: withPlace(textOf(all[name]), place) || `(${place})` })
}
const ofOwn = /^(?:(?:create|update)(?:Task|Page|Doc|Event)|(?:append|insert)Text)$/
const told = texts.filter((one) => one !== 'location')
