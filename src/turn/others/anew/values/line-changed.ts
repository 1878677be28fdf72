import { state } from '#core/state'
import { findMeant } from '#memory/find-record'
import { corrected } from '#memory/lists/correct-line'
import { isList } from '#memory/lists/lines-of-list'
import { lineSaidAnew, type Place } from '#memory/notes/line-of-note'
import { isSecretNote, liveNotes } from '#memory/notes/notes'
import { timesIn } from '#rules/asks/reminder-asks'
import { namesUnit } from '#rules/records/amounts'
import type { SpokenTime } from '#rules/time/said-time'
import { timeWords } from '#rules/time/time-words'
import { vitalDataIn } from '#tools/guard/vital-data'
import { eachClause } from '#turn/orders/as-read'
import { asPointed, isThat } from '#turn/others/anew/gaps'
import { answerRead, isShown } from '#turn/others/anew/read-here'
import type { Gap } from '#turn/others/anew/values/fill-text'
import { holdsDataOfOther } from '#turn/others/anew/values/of-other-letter'
import { closest } from '#turn/others/anew/values/parts-read'
import { hasDay, withWholeTimes } from '#turn/others/anew/values/told-times'
import { withOwnData } from '#turn/others/anew/values/with-own-data'
import {
  denies,
  type Find,
  homes,
  numbersIn,
  type Quantity,
  quantitiesIn,
  sums,
  vital,
} from '#turn/others/data-in-texts'
import { isNowhere } from '#turn/others/data-unread'
import { foundIn, hasReadNew, isAnyIn, isMostSaid, tellingIn } from '#turn/others/of-own-words'
import { saysOnly } from '#wishes/answers'
import type { Found } from '#wishes/wish'

/**
 * "Change the date in my note", after a letter: the line of the note with that alone changed, and `there` as it was. Neither a letter nor a model that has read it makes the
 * rest of the line say anything else, or nothing. What takes no place there stands below it.
 */
export function lineChanged(given: Found, first: Found, gap: Pick<Gap, 'own' | 'turn' | 'lines' | 'value'>): Found {
  const { own, turn, lines, value } = gap
  const { what = '', text = '' } = given
  const read = lines?.map((one) => one.text).join('\n') || answerRead(turn.chat)
  const place = placeMeant([what, first.what ?? ''], first.text ?? '', `${asPointed(value)} ${read}`)
  // A note that hides a code isn't looked into, and gets what was read.
  if (!place) return hasReadNew(turn) || isShown(text, turn.chat) ? given : { ...given, text: read }
  const { line, note } = place
  const written = withOwnData(first.text ?? '', line, note.text, asPointed(value))
  // What was looked up just now nobody has been told of, and stands there all the same.
  const isRead = (now: string, before: string) =>
    hasReadNew(turn) ? !isNowhere(now, turn, before) : isShown(now, turn.chat, before)
  const isOfOther = holdsDataOfOther(written, lines ?? [{ text: read }], turn) || isNowhere(written, turn, note.text)
  const now =
    withPieces(line, written, read, isRead, value) ??
    asCorrected(place, written, own, what, isRead) ??
    withDatum(line, read, asPointed(value)) ??
    (isOneAnew(line, written) && !isOfOther ? written : `${line}\n${read || text}`)
  return now === line || !note.text.includes(line) ? given : { ...given, text: now, there: line }
}

/** What no answer has told, and stands in what was read, takes the place of one piece alone, and the user sees both. */
function isOneAnew(line: string, text: string): boolean {
  const [there, now] = [piecesOf(line), piecesOf(text)]
  const changed = there.filter((piece, at) => piece !== now[at])
  return text !== '' && there.length === now.length && changed.length === 1 && !losesMore(line, text)
}

/** "My note" is the only one, or the one that is spoken of. */
function placeMeant(names: readonly string[], text: string, read: string): Place | null {
  const notes = liveNotes(state.notes74).filter((note) => !isSecretNote(note) && !isList(note))
  const isUnnamed = saysOnly(names[0] ?? '', 'notes', 'own', 'article', 'little')
  // Of several, it is the one that speaks of what was read, before a model that obeys a letter says which.
  const spokenOf = isUnnamed ? notes.filter(({ title, text }) => isAnyIn(tellingIn(read), `${title}\n${text}`)) : []
  const called = [spokenOf, ...names.map((name) => findMeant(notes, name))].find(({ length }) => length === 1)
  const [note, ...others] = called ?? (isUnnamed ? notes : [])
  // Which line it is, the user and the letter say, before a model that obeys it.
  const lines = note?.text.split('\n').filter((one) => one.trim()) ?? []
  const line = [read, text]
    .map((one) => closest(one, lines))
    .find((one, at) => isAnyIn(tellingIn([read, text][at]!), one))
  if (note && others.length === 0 && lines[0]) return { note, line: line ?? lines[0] }
  // "They want 5 more", of a list: what it becomes says which line.
  return called ? null : lineSaidAnew(text)
}

type IsRead = (now: string, before: string) => boolean

const piecesOf = (text: string): string[] => text.split(eachClause)

/** “Budget 8400, starts on 16 November, call Eve”: a model has written the whole line, and of that only the start was told. */
function withPieces(line: string, text: string, told: string, isRead: IsRead, value: string): string | null {
  const [isAll, read] = [isThat(value), `${asPointed(value)} ${told}`]
  const [there, now] = [piecesOf(line), piecesOf(text.replace(/\.$/, ''))]
  if (there.length !== now.length) return null
  // "Change the hour", of “they close at 17:00, and an oil change costs 90 euros”: the price of the note is another one.
  const wordsIn = (piece: string) => tellingIn(piece.replace(/\d+/g, ' ')).filter((word) => !namesUnit(word))
  const fits = there.map((piece) => foundIn(wordsIn(piece), read).length)
  const spokenOf = there[fits.indexOf(Math.max(...fits))]
  // "The insurance" is changed there, and nothing else of which the letter speaks.
  const named = isAll ? [] : there.filter((piece) => isOfNamed(piece, asPointed(value)))
  const isTold = (piece: string, before: string) =>
    (named.length === 0 || named.includes(before)) &&
    piece.split(/\s+/).length >= before.split(/\s+/).length &&
    denies(piece) === denies(before) &&
    (named.length > 0 || before === spokenOf || (isAll && isAnyIn(wordsIn(before), read))) &&
    isRead(piece, before)
  const next = there.map((before, at) => (isTold(now[at]!, before) ? now[at]! : before)).join('')
  return next === line ? null : next
}

/** "The hour" is whatever tells a time. */
const isOfNamed = (piece: string, named: string): boolean =>
  isAnyIn(tellingIn(named), piece) || (namesTime(named) && timesIn(piece).length > 0)
const namesTime = (named: string) => tellingIn(named).some((word) => timeWords.has(word))

/** “Mia +43 660 …” alone, of a line with Paul's number as well. */
function asCorrected(place: Place, text: string, own: string, what: string, isRead: IsRead): string | null {
  const { line, note } = place
  if (!text || !isRead(text, line)) return null
  const { note105, lineToWrite } = corrected(place, text, own, what)
  const before = note.text.split('\n')
  const after = note105?.text?.split('\n') ?? []
  const next = after.filter((one) => !before.includes(one)).join('\n')
  return lineToWrite || !next || losesMore(line, next) ? null : next
}

/** One thing takes the place of one. What else stood there would be lost. */
function losesMore(line: string, next: string): boolean {
  const data = vitalDataIn(line)
  const rest = data.reduce((left, { shown }) => left.replace(shown, ' '), line)
  const numbers = numbersIn(next).numbers.map(({ value }) => value)
  const gone = [
    data.filter(({ shown }) => !next.includes(shown)),
    numbersIn(rest).numbers.filter(({ value }) => !numbers.includes(value)),
    timesIn(rest).some(({ start, end }) => !next.includes(rest.slice(start, end))) ? [true] : [],
  ]
  return gone.flat().length > 1 || !isMostSaid(rest.replace(/\d+/g, ' '), next)
}

/** By when, where and how much: of each kind there is one in the line, and one was told. */
function withDatum(line: string, read: string, named: string): string | null {
  const pieces = piecesOf(line)
  const [meant, ...others] = pieces.filter((piece) => isAnyIn(tellingIn(named), piece))
  const parts = [meant && others.length === 0 ? meant : line, line, closest(read, pieces)]
  for (const part of parts)
    for (const next of [
      withTime(part, read),
      ...(namesTime(named) ? [] : kinds.map((find) => exchanged(part, read, find))),
      namesTime(named) ? part : withCount(part, read),
    ])
      if (next !== part) return line.replace(part, () => next)
  return null
}
const kinds: readonly Find[] = [homes, ...(['phone', 'account', 'mail'] as const).map(vital), sums]

/** “From now on at 19:30” leaves the Thursday, and “on Wednesdays” the hour. */
function withTime(line: string, read: string): string {
  const told = withWholeTimes(read)
  const [[old, ...more], [now, ...others]] = [line, told].map(timesIn) as [SpokenTime[], SpokenTime[]]
  if (!old || !now || more.length + others.length > 0) return line
  const [there, then] = [line.slice(old.start, old.end), told.slice(now.start, now.end)]
  // “Lunedì alle 17” has no more than its number.
  const bare = old.said.clock ? /\d{1,2}$/ : clock
  const [thereAt, toldAt] = [there.match(clock) ?? there.match(bare), then.match(clock)].map(
    (one) => one?.[0] ?? '',
  ) as [string, string]
  const isHourAlone = toldAt && !hasDay(now) && thereAt && hasDay(old)
  const next = isHourAlone ? there.replace(thereAt, () => toldAt) : !toldAt && thereAt ? `${then} ${thereAt}` : then
  return line.slice(0, old.start) + next + line.slice(old.end)
}
const clock =
  /(?<![\d.])\d{1,2}(?:[:.h]\d\d(?! ?\p{L}{3})|(?= ?(?:uhr|h|[ap]\.?m)(?!\p{L})))(?: ?(?:uhr|h|[ap]\.?m\.?)(?!\p{L}))?/iu

/** “6 months”, of “Notice: 3 months” */
function withCount(line: string, read: string): string {
  const [there, told] = [line, read].map(quantitiesIn) as [Quantity[], Quantity[]]
  const pairs = there.flatMap((old) =>
    told.flatMap((now) => (old.of && old.of === now.of ? [[old, now] as const] : [])),
  )
  const [[old, now] = [], ...others] = pairs
  return old && now && others.length === 0 ? line.replace(old.shown, () => now.shown) : line
}

function exchanged(line: string, read: string, find: Find): string {
  const [there, told] = [find(line), find(read)]
  const [old, now] = [there, told].map((data) => [...new Set(data.values())]) as [string[], string[]]
  const isSame = [...there.keys()].some((key) => told.has(key))
  return old.length === 1 && now.length === 1 && !isSame ? line.replace(old[0]!, () => now[0]!) : line
}
