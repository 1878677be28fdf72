import type { Chat, Goal } from '#core/records'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { ownerIn } from '#memory/about-whom'
import { entriesThere, entryAtHand, entryCalled, entryNamedIn, hasJustLogged } from '#memory/entry-meant'
import { findMeant, findRecords, unmetAmong } from '#memory/find-record'
import { joinsNote } from '#memory/joins-note'
import { type LifeEntry, lifeLog98List } from '#memory/life-log'
import { isLine, isList, lineFor } from '#memory/lines-of-list'
import { isSecretNote, liveNotes, titleOf } from '#memory/notes'
import { putsRight, saysTheSameOf } from '#memory/puts-right'
import { recordChange } from '#memory/record-changes'
import { notesAtHand, noteToGrow, orderOf, unmetRecord } from '#memory/record-kinds'
import { ordinalIn } from '#rules/asks/follow-ups'
import { timesIn } from '#rules/asks/reminder-asks'
import { contentWords104, isInflected, wordsShared } from '#rules/language/titles'
import { amountsIn, numberWords } from '#rules/records/amounts'
import { metricNamed } from '#rules/records/measures'
import { begunLarge } from '#rules/text'
import { dayText, partsIn } from '#rules/time/calendar'
import { dayNamedIn } from '#rules/time/periods'
import { isQuestion, tellsDone, wantsWords } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { is, type Piece, said, says } from '#wishes/said'
import type { Found, Order, Wish } from '#wishes/wish'

/** What becomes of records that are there: progress of a goal, the new code in a note, a run that was none. */

/** More than one is meant where a new one is to join them. */
const several = /(?<!\p{L})(?:goals|ziele[nr]?|metas|objetivos|objectifs|obiettivi)(?!\p{L})/iu
const tellsOfIt = (part: string): boolean => /^\s*im\s/i.test(part) || is(said(part).pieces[0], 'tells')
const ideas = /(?<!\p{L})(?:ideas|ideen|idées|idee|ideias)(?!\p{L})/iu

/** "Goals: run 10 km, learn the ukulele" are two, and "goal: 12 books, I'm at 9" tells of it besides: a model knows where it ends. */
export const namesSeveral = (clause: string): boolean => {
  const [head = '', ...rest] = clause.split(/[:：]/)
  if (rest.join().split(/[,;]/).slice(1).some(tellsOfIt)) return true
  return (several.test(head) || ideas.test(head)) && /[,;]|\s(?:and|und|y|et|e)\s/i.test(rest.join())
}

/** "I learnt 20 Swahili words, add it to the goal" is progress of that goal, and no new goal or count. */
export function progressIn(clause: string): Order | null {
  const { list } = state.goals104
  const open = list.filter(({ status }) => status === 'active')
  const isOrder = says(clause, 'goal') && says(clause, 'put', 'count', 'keep') && !wantsWords(clause)
  if (!isOrder || !/\d/.test(clause) || several.test(clause) || says(clause, 'list')) return null
  // "Add a new goal: read 12 books" begins another one, and "add 5 ideas for the goal" wants something written.
  if (isNewGoal(clause) || /[?？]\s*$/.test(clause)) return null
  const isNamed = ({ title }: Goal) => wordsShared(title, clause) > 0
  // One that is done already is named as well.
  const named = [open.filter(isNamed), list.filter(isNamed)].find(({ length }) => length > 0)
  const [goal, ...others] = named ?? (isTheGoal(clause) ? open : [])
  return goal && others.length === 0 ? progressOf(goal.id, entryIn(clause)) : null
}

const isGoal = (piece: Piece) => is(piece, 'goal')

/** "A goal: …", "new goal", "another goal", "ein neues Ziel" */
function isNewGoal(clause: string): boolean {
  const { pieces } = said(clause)
  const at = pieces.findIndex(isGoal)
  const before = pieces.slice(Math.max(0, at - 2), at)
  return (
    /[:：]/.test(pieces[at + 1]?.text ?? '') ||
    /\s/.test(pieces[at]?.text ?? '') ||
    before.some((piece) => is(piece, 'some') || isNew.test(piece.text))
  )
}
const isNew = /^(?:new|another|neue[sn]?|weiteres|nuev[oa]|otr[oa]|nouvel|autre|nuovo|altro|nov[oa]|outr[oa])$/i

/** "Add it to the goal" and "to my goal" mean the one that there is, and "to my running goal" another. */
function isTheGoal(clause: string): boolean {
  const { pieces } = said(clause)
  const before = pieces[pieces.findIndex(isGoal) - 1]
  return is(before, 'article', 'own', 'onto')
}

const progressOf = (goal: string, entry: string): Order => ({
  intent: 'goal_action',
  goal104: { action: 'log_progress', goal, entry },
})

/** Without the order around it: "20 words", of "log 20 words for the Swahili goal". */
function entryIn(clause: string): string {
  const { pieces } = said(clause)
  const borders = pieces.filter(({ marks }) => marks.has('end') || marks.has('and'))
  const parts = [0, ...borders.map(({ end }) => end)].map((start, at) => clause.slice(start, borders[at]?.start).trim())
  const part = parts.find((one) => /\d/.test(one)) ?? clause
  const [first] = said(part).pieces
  const rest = first?.marks.has('put') || first?.marks.has('count') ? part.slice(first.end) : part
  return begunLarge(rest.replace(toGoal, '').trim() || part)
}

const toGoal =
  /\s+(?:for|to|onto|towards?|für|zu[mr]?|auf|beim?|a|para|en|à|pour|vers|per|di)\s+(?:\S+\s+){0,4}\S*(?:goal|ziel|meta|objetivo|objectif|obiettivo)\S*$/iu

interface Place {
  note: { id: string; text: string }
  line: string
}

/** The line of a note that speaks of a thing, where no other does. */
function lineAbout(what: string): Place | null {
  const words = [...contentWords104(what)]
  const lines = liveNotes(state.notes74).flatMap((note) => {
    // A model is told the line, and what it is to say would stand in what is noted of the message.
    if (isSecretNote(note)) return []
    const all = note.text.split('\n').filter((line) => line.trim())
    // The title of a single line may name it: "Boiler code", with 4471 below.
    return all.map((line) => ({ note, line, said: contentWords104(all.length === 1 ? `${note.title} ${line}` : line) }))
  })
  const name = what.trim()
  // "牛奶" is shorter than what counts as a word elsewhere.
  const isShort = words.length === 0 && /^\p{Script=Han}{2,}$/u.test(name)
  const isMeant = ({ line, said }: (typeof lines)[number]) =>
    isShort ? line.includes(name) : words.length > 0 && words.every((word) => said.has(word))
  const [place, ...others] = lines.filter(isMeant)
  return place && others.length === 0 ? place : null
}

/** "Mum's leek tart" names the note, and no line of it has all these words: then the one that speaks of what is put right. */
function lineOfNoteCalled(name: string, text: string): Place | null {
  const notes = liveNotes(state.notes74).filter((note) => !isSecretNote(note) && !isList(note))
  const [note, ...others] = findMeant(notes, name)
  if (!note || others.length > 0) return null
  const lines = note.text.split('\n').filter((line) => line.trim())
  const [line, ...more] = lines.length > 1 ? lines.filter((one) => wordsShared(one, text) > 0) : lines
  return line !== undefined && more.length === 0 ? { note, line } : null
}

const numbers = /\d+(?:[.,:]\d+)*/g

/**
 * "Rather margarine than butter", right after a shopping list: many a model writes what it is to say now, be it the new thing alone or all that is
 * left. Null where the note holds more than things.
 */
function correctedThing({ note, line }: Place, text: string, clause: string): Order | null {
  const bare = (thing: string) => thing.replace(/^\s*[-*•]\s+/, '').trim()
  const isThing = (thing: string) => !/[:：]/.test(thing) && bare(thing).split(/\s+/).length <= mostOfThing
  const there = note.text.split('\n')
  if (!isList(note) || !there.every(isThing)) return null
  const isThere = (thing: string) => there.some((one) => bare(one).toLowerCase() === thing.toLowerCase())
  const parts = text
    .split(/\s*[,，、\n]\s*(?:[-*•]\s+)?/)
    .map(bare)
    .filter(Boolean)
  const things = parts.some(isThere) ? parts : [bare(text)]
  if (!things.every(isThing) || /^\d+$/.test(text.trim())) return null
  const added = things.filter((thing) => !isThere(thing)).map(lineFor)
  // "2 loaves" are the loaf that was there.
  const isSame = [...contentWords104(bare(line))].every((word) =>
    [...contentWords104(text)].some((one) => isInflected(one, word)),
  )
  const isMore = added.length > 0 && !isSame && joinsNote(line, text, clause)
  const stays = isMore || things.some((thing) => thing.toLowerCase() === bare(line).toLowerCase())
  const now = there.flatMap((one) => (one === line ? [...(stays ? [one] : []), ...added] : [one]))
  return {
    intent: 'note_action',
    note105: { action: 'update', note: note.id, text: now.join('\n') },
    isWholeNote: true,
  }
}
const mostOfThing = 3

/** Of "The boiler code is 4471" only the number goes, where a number alone takes its place. */
function corrected(place: Place, text: string, clause: string): Order {
  const thing = correctedThing(place, text, clause)
  if (thing) return thing
  const { note, line } = place
  const isNumber = /^\d+(?:[.,:]\d+)*$/.test(text.trim()) && line.match(numbers)?.length === 1
  const [mark = ''] = /^\s*[-*•]\s+/.exec(line) ?? []
  // What brings nothing new is the note once more, with something left out.
  const signed = signedAnew(line, text.trim())
  const isAnew =
    signed === null &&
    text.length * 3 >= note.text.length &&
    contentWords104(text).size > 2 &&
    isAllIn(text, note.text) &&
    (text.match(numbers) ?? []).every((number) => note.text.includes(number))
  const counted =
    isNumber || isAnew
      ? null
      : (signed ??
        countedAnew(line, text.trim(), clause) ??
        numberedAnew(line, text.trim(), clause) ??
        exchanged(line, text.trim(), clause))
  const isMore = !isNumber && !isAnew && counted === null && joinsNote(line, text, clause)
  const whole = isMore ? text.trim() : saidWhole(line.slice(mark.length), text.trim(), clause)
  const isLess = isAnew || says(clause, 'take', 'wipe')
  const now = isMore ? whole : behindHead(line, isLess ? whole : withTheRest(line.slice(mark.length), whole))
  const written = mark + begunLarge(now)
  const next = counted ?? (isNumber ? line.replace(numbers, text.trim()) : isMore ? `${line}\n${written}` : written)
  const isTwice = (one: string) => isAllIn(one, now) && !isAllIn(one, line)
  const lines = note.text.split('\n').filter((one) => one === line || isNumber || isMore || !isTwice(one))
  return {
    intent: 'note_action',
    note105: { action: 'update', note: note.id, text: lines.map((one) => (one === line ? next : one)).join('\n') },
    isWholeNote: true,
  }
}

/**
 * "Elasticity = |change of quantity / change of price|", of a line that says more than that: its words are the same, and only the signs among them
 * are others. Null where it is all of the line, or a part of it as it stands.
 */
function signedAnew(line: string, text: string): string | null {
  const [there, now] = [wordsOf(line), wordsOf(text)]
  if (now.length < 2 || now.length >= there.length) return null
  const isSame = (at: number) =>
    now.every(([word], place) => word.toLowerCase() === there[at + place]?.[0].toLowerCase())
  const at = there.findIndex((_, place) => isSame(place))
  if (at < 0) return null
  const [first, last] = [there[at]!, there[at + now.length - 1]!]
  const [start, end] = [first.index, last.index + last[0].length]
  const written = text.replace(/[\s.!]+$/, '')
  return written.toLowerCase() === line.slice(start, end).toLowerCase()
    ? null
    : line.slice(0, start) + written + line.slice(end)
}

/**
 * "13 plants, one got eaten", for "Planted the beans, 14 plants, seeds from Joan": a model has written only what is counted otherwise now, and
 * the seeds are from Joan all the same. Null where the line counts no such thing, or two.
 */
function countedAnew(line: string, text: string, clause: string): string | null {
  const [, count = '', thing = '', rest = ''] = /^(\d+(?:[.,]\d+)?)\s+(\p{L}{3,})(.*)$/su.exec(text) ?? []
  const isOfLine = [...contentWords104(rest)].some((word) => contentWords104(line).has(word))
  if (!thing || isOfLine || (says(clause, 'put') && !says(clause, 'repair', 'move', 'mend', 'no', 'not'))) return null
  const there = Array.from(line.matchAll(/(?<![\d.,:])(\d+(?:[.,]\d+)?)\s+(\p{L}{3,})/gu))
  const [only, ...others] = there.filter(([, , one]) => isInflected(one!.toLowerCase(), thing.toLowerCase()))
  if (!only || others.length > 0 || only[1] === count) return null
  return line.slice(0, only.index) + text.replace(/[\s.!]+$/, '') + line.slice(only.index + only[0].length)
}

/**
 * "Space 98", for "The car is on level -2 space 88": the number that stood behind the same word was wrong. Null where another word is new as
 * well.
 */
function numberedAnew(line: string, text: string, clause: string): string | null {
  const [there, now] = [wordsOf(line), wordsOf(text)]
  const isMore = says(clause, 'put', 'too') || is(said(clause).pieces[0], 'and')
  if (now.length < 2 || (isMore && !says(clause, 'repair', 'mend'))) return null
  const isNumber = (word: string) => /^\d/.test(word)
  const isPlace = (_: unknown, at: number) => {
    const pairs = now.map(([word], place) => [word.toLowerCase(), there[at + place]?.[0].toLowerCase() ?? ''] as const)
    const fits = pairs.every(([word, old]) => word === old || (isNumber(word) && isNumber(old)))
    return fits && pairs.some(([word, old]) => word !== old) && pairs.some(([word, old]) => word === old)
  }
  const [place, ...others] = there.flatMap((word, at) => (isPlace(word, at) ? at : []))
  if (place === undefined || others.length > 0) return null
  return now.reduceRight((left, [word], at) => {
    const { 0: old, index } = there[place + at]!
    return isNumber(word) ? left.slice(0, index) + word + left.slice(index + old.length) : left
  }, line)
}

/** "Make the roses tulips", where a model writes "your tulips": the message names both words, and only one of them goes. */
function exchanged(line: string, text: string, clause: string): string | null {
  const [there, now] = [contentWords104(line.replace(/^[^:：\d]{2,40}[:：]\s/, '')), contentWords104(text)]
  if (now.size > mostOfThing || says(clause, 'put', 'too') || is(said(clause).pieces[0], 'and')) return null
  const named = [...contentWords104(clause)]
  const [old, ...others] = named.filter((word) => there.has(word) && !now.has(word))
  const [fresh, ...more] = [...now].filter((word) => !there.has(word))
  if (!old || !fresh || others.length + more.length > 0 || !named.includes(fresh)) return null
  const spelt = (one: string, word: string) => wordsOf(one).filter(([found]) => found.toLowerCase() === word)
  const [place, ...again] = spelt(line, old)
  const [written] = spelt(text, fresh)
  if (!place || !written || again.length > 0) return null
  return line.slice(0, place.index) + written[0] + line.slice(place.index + old.length)
}

/** "20", "2 times" */
export const isAmountAlone = (what: string): boolean => /^\d+(?:[.,]\d+)?(?:\s\p{L}+)?$/u.test(what.trim())

/**
 * "Let's make it 20", after "Read 12 books this year": a weak model writes "20" as a goal of its own. It is the number of the one that was spoken
 * of within the hour, where just one has such a number.
 */
export function goalCountedAnew(what: string, clause: string): Order | null {
  const count = what.trim()
  const whole = goalWithNumber(count, clause)
  if (whole) return orderOf(whole, 'rename', count)
  // "Only 1 litre today" is what was drunk, and no other goal.
  if (!isAmountAlone(count) || !says(clause, 'move', 'mend')) return null
  const titles = goalsOpen().flatMap(({ title, updatedAt }) => {
    if (Date.now() - updatedAt > 3_600_000) return []
    const isPlain = !count.includes(' ') && title.match(numbers)?.length === 1
    const now = isPlain ? title.replace(numbers, count) : countedAnew(title, count, clause)
    return now && now !== title ? [[title, now] as const] : []
  })
  const [only, ...others] = titles
  return only && others.length === 0 ? orderOf(only[0], 'rename', only[1]) : null
}

/** "Read 15 books", for "facciamo 15", right after the goal of 20: who says "another" wants both. */
function goalWithNumber(what: string, clause: string): string | undefined {
  const bare = (title: string) => title.toLowerCase().replace(numbers, '#')
  const isNumbered = bare(what).includes('#') && !isAmountAlone(what)
  if (!isNumbered || says(clause, 'goal', 'too', 'other') || is(said(clause).pieces[0], 'and')) return undefined
  const same = goalsOpen().filter(
    ({ title, updatedAt }) => bare(title) === bare(what) && Date.now() - updatedAt < 3_600_000,
  )
  // "Run a 10k" with another day is the same goal, which isn't renamed.
  return same.length === 1 && same[0]!.title.toLowerCase() !== what.toLowerCase() ? same[0]!.title : undefined
}

const wordsOf = (part: string): RegExpExecArray[] =>
  Array.from(part.matchAll(/[\p{L}\p{N}]+(?:[^\s\p{L}\p{N}]+[\p{L}\p{N}]+)*/gu))

/** Whoever writes the note anew says other lines of it, too, which would stand there twice. "Milk" is none of those for "oat milk". */
function isAllIn(line: string, text: string): boolean {
  const [own, all] = [contentWords104(line), contentWords104(text)]
  return own.size > 0 && [...own].every((word) => all.has(word))
}

/** "For the plumber: the tap drips" is still for the plumber when the tap has company. */
function behindHead(line: string, text: string): string {
  const [head = ''] = /^(?:[-*•]\s+)?[^:：\d]{2,40}[:：]\s+/.exec(line) ?? []
  const isOpen = /[:：]\s/.test(text) || wordsShared(head, text) > 0
  return isOpen ? text : head.replace(/^[-*•]\s+/, '') + text
}

/**
 * "We launch on the 22nd", for "We launch on the 20th, Priya does the slides": a model has written what was put right, and Priya does them all
 * the same.
 */
function withTheRest(line: string, text: string): string {
  const [there, now] = [wordsOf(line), wordsOf(text)]
  const mostNew = now.length < 5 ? 1 : 2
  for (let at = 0; at + now.length <= there.length; at += 1) {
    const isNew = ([word]: RegExpExecArray, place: number) => word.toLowerCase() !== there[at + place]![0].toLowerCase()
    const count = now.filter(isNew).length
    const before = line.slice(0, there[at]!.index)
    // "Green for the hall" begins in the middle of "Old blue for the hall", and "level 4" takes the place of "level 3".
    const isFigure = now.every(
      (word, place) => !isNew(word, place) || (/\d/.test(word[0]) && /\d/.test(there[at + place]![0])),
    )
    // "In the green drawer" begins like the end of "The key is in the blue drawer".
    const isEnd = !isNew(now[0]!, 0)
    const isWhole = at + now.length < there.length || isFigure || isEnd || /[,;.!?]\s+$/.test(before)
    const last = there[at + now.length - 1]!
    const rest = line.slice(last.index + last[0].length)
    // "The key is in the shed" has no flowerpot left, of "The key is under the flowerpot by the door".
    const isOver = !isNew(now.at(-1)!, now.length - 1) || /\d/.test(last[0]) || /^\s*(?:$|[^\s\p{L}\p{N}])/u.test(rest)
    if (count === 0 || count > mostNew || count * 2 > now.length || !isWhole || !isOver) continue
    return before + text.replace(/[\s.!]+$/, '') + rest
  }
  return text
}

/** Many a model copies only "in June" of "The trailer comes in June, not in May", and nobody would know any more what comes then. */
function saidWhole(line: string, text: string, clause: string): string {
  const shares = (part: string) => wordsShared(line, part) > 0
  if (shares(text)) return text
  const wrong = deniedIn(clause)
  const at = wrong ? line.toLowerCase().indexOf(wrong.toLowerCase()) : -1
  if (at >= 0) return line.slice(0, at) + text + line.slice(at + wrong.length)
  const parts = clause.split(/(?<!\d)[,;.!?](?!\d)|[，；。！？]/).map((part) => part.trim())
  return parts.find((part) => part.toLowerCase().includes(text.toLowerCase()) && shares(part)) ?? text
}

/** "Friday", of "It is Monday, not Friday" */
function deniedIn(clause: string): string {
  const not = said(clause).pieces.find((piece) => is(piece, 'not') && piece.start > 0)
  const [denied = ''] = not ? clause.slice(not.end).split(/[,;.!?，；。！？]/) : []
  return denied.trim()
}

const changes =
  /^(?:please |bitte |por favor,? |hey |no,? )*(?:change|update|correct|set|ändere?|korrigiere?|cambia|corrige|change|corriges?|cambia)\s+(?<what>.{3,80}?)\s+(?:to|into|auf|in|zu|a|por|en|à)\s+(?<text>\d+(?:[.,:]\d+)*)[\s.!]*$/iu

/** "Change the boiler code to 4472", where one note holds one such number. */
function correctionIn(clause: string): Order | null {
  const { what = '', text = '' } = changes.exec(clause.trim())?.groups ?? {}
  const place = what ? lineAbout(what) : null
  return place && place.line.match(numbers)?.length === 1 ? corrected(place, text, clause) : null
}

const mostNotes = 8
const notesThere = () =>
  liveNotes(state.notes74)
    .filter((note) => !isSecretNote(note) && !isList(note))
    .slice(0, mostNotes)
    .map(titleOf)

const isThereLog = () => lifeLog98List().length > 0

const goalsOpen = () => state.goals104.list.filter(({ status }) => status === 'active')

/** The user has done something that can be counted. "My brother ran 10 km" and "Did I run?" tell of no such thing. */
export const tellsDeed = (clause: string): boolean =>
  (says(clause, 'did', 'count') || metricNamed(clause) !== '') &&
  !isQuestion(clause) &&
  !says(clause, 'asks') &&
  // "Wir wollen morgen 12 km wandern"
  !timesIn(clause).some(({ said }) => (said.plusDays ?? 0) > 0) &&
  !ownerIn(clause)

/** "Finished another book!" is one of twelve. */
export const oneMore: RegExp = saying('oneMore')

/** "I ran 10 km for my marathon", and nobody says "goal". */
function countsForGoal(message: string): boolean {
  const isFurther = oneMore.test(message) && tellsDone(message)
  if (!isFurther && (amountsIn(message).length === 0 || !tellsDeed(message))) return false
  const words = [...contentWords104(message)]
  // Chinese leaves no room between its words.
  const runsOf = (title: string) => [...title.matchAll(/(?=(\p{Script=Han}{3}))/gu)].map(([, run]) => run!)
  return goalsOpen().some(
    ({ title }) =>
      [...contentWords104(title)].some((word) => words.some((one) => isInflected(one, word))) ||
      runsOf(title).some((run) => message.includes(run)),
  )
}

/** "Two", where no thing stands behind it that it counts. "One" may be any of them. */
export function countSaid(text: string): number | null {
  const counts = (text.toLowerCase().match(/\p{L}+|\d+/gu) ?? []).map((word) => numberWords.get(word) ?? Number(word))
  return counts.find((count) => count > 1) ?? null
}

/** "I've got 300 so far", right after the goal of saving 1500, "finished two already", after that of reading 20 books */
const tellsHowFar = (message: string, chat: Chat): boolean =>
  chat.conv20?.lastUnderstanding20?.goal104 !== undefined &&
  // "Finished the second one last night!"
  (countSaid(message) !== null || (tellsDone(message) && ordinalIn(message) !== null)) &&
  !isQuestion(message)

/** "No, four", "Petrol was 21" */
const tellsNumber = (text: string) => amountsIn(text).length > 0 && says(text, 'mend', 'no', 'not', 'been')

/** "Emil wears size 32", of "Emil wears size 29": most of its words stay. */
function isSaidAnew(fact: string, now: string): boolean {
  const [there, said] = [fact, now].map((text) => wordsOf(text.toLowerCase()).map(([word]) => word)) as [
    string[],
    string[],
  ]
  return there.filter((word) => said.includes(word)).length * 2 > Math.max(there.length, said.length)
}

/** The one fact that is known of it. */
function factCalled(what: string): string | undefined {
  const words = [...contentWords104(what)]
  const facts = state.facts.filter((fact) => words.length > 0 && words.every((word) => contentWords104(fact).has(word)))
  return facts.length === 1 ? facts[0] : undefined
}

export const changeWishes: Wish[] = [
  recordChange,
  {
    name: 'progress',
    told: { goal: 'goal that is there', what: 'what was done for it' },
    pointsTo: 'goal',
    quotes: () => ['what'],
    isThere: () => state.goals104.list.some(({ status }) => status === 'active'),
    names: () => goalsOpen().map(({ title }) => title),
    // "10 now!!" tells how far it is, which a model puts into words of its own.
    namesItself: (message) => amountsIn(message).length > 0,
    offer: 'Add it to the goal',
    unmet: (found) => unmetAmong(found.goal ?? '', goalsOpen(), (goal) => ({ ...found, goal })),
    signs: ['goal put', 'goal count', 'goal amount'],
    isNear: (chat, message) => countsForGoal(message) || tellsHowFar(message, chat),
    isStated: (_, clause) => countsForGoal(clause),
    sure: ['*'],
    isSure: (_, clause) => progressIn(clause) !== null,
    order: ({ goal = '', what = '' }, clause) => (goal ? null : progressIn(clause)) ?? progressOf(goal, what || clause),
  },
  {
    name: 'correct',
    told: { what: 'what a note is about', text: 'what it is to say now' },
    pointsTo: 'what',
    quotes: () => ['text'],
    isThere: () => liveNotes(state.notes74).length > 0,
    names: notesThere,
    offer: 'Change the note',
    isNear: (chat, message) => !chat.build && says(message, 'move', 'repair', 'mend') && lineNear(message) !== null,
    hint: (message) => `The note says: ${lineNear(message)?.line ?? ''}`,
    sure: ['*'],
    isSure: (_, clause, chat) => !chat?.build && correctionIn(clause) !== null,
    unmet(found, clause) {
      const { what = '', text } = found
      const isThere =
        !text ||
        correctionIn(clause) ||
        lineAbout(what) ||
        lineMeant(what, clause) ||
        entryCalled(what) ||
        factCalled(what)
      // Only notes are copied, and no goal says anything else now.
      return isThere ? null : unmetRecord(what, 'copy', (title) => ({ ...found, what: title }))
    },
    order({ text, ...found }: Found, clause, chat) {
      const grown = text ? noteToGrow(clause, chat) : undefined
      if (grown) return grown.kind.order(grown.id, 'add', text)
      const { what = '' } = found
      const place = text ? (lineAbout(what) ?? lineOfNoteCalled(what, text) ?? lineMeant(what, clause)) : null
      if (place) return corrected(place, text!, clause)
      // "No, four": a model that knows the order for notes takes it for the log as well.
      const isNote = findRecords(liveNotes(state.notes74), what).length > 0
      const entry = text && !isNote ? entryCalled(what) : undefined
      if (entry) return { intent: 'log_action', life98: { action: 'change', what: entry.id, text } }
      const correction = correctionIn(clause)
      // "I do eat fish though", of "Is a vegetarian": to a model, what is remembered is a note as well.
      const fact = text && !correction && !isNote ? factCalled(what) : undefined
      if (fact) {
        const now = begunLarge(withTheRest(fact, text!))
        // "June 15" takes the place of the 14th, and whoever eats fish may be a vegetarian all the same.
        const isOther = now.toLowerCase() === text!.toLowerCase() && !isSaidAnew(fact, now)
        const former = isOther ? {} : { former: fact }
        return { intent: 'chat', memory: { action: 'remember', what: now, ...former } }
      }
      return correction ?? { intent: 'note_action', note105: { action: 'update', note: what, text } }
    },
  },
  {
    name: 'entry',
    told: { what: 'entry of the log of the day, such as: last run', way: 'change to what, or take out' },
    pointsTo: 'what',
    isThere: isThereLog,
    names: entriesThere,
    // "My watch says 7": which entry that is a model tells by a word of its own.
    namesItself: isThereLog,
    isHarmless: () => true,
    offer: 'Change the log',
    signs: ['count take', 'count drop', 'count undo', 'take did', 'drop did'],
    // "Petrol was 21" may put right what was logged just now.
    isNear: (chat, message) => hasJustLogged(chat) && tellsNumber(message),
    sure: ['*'],
    isSure: (_, clause, chat) =>
      (says(clause, 'take', 'drop') && says(clause, 'count') && entryCalled(clause) !== undefined) ||
      entryAtHand(clause, chat) !== null,
    needsNoOrder: (_, clause, chat) => entryAtHand(clause, chat) !== null,
    unmet(found, clause, chat) {
      const { what = '' } = found
      const isThere = !what || hasJustLogged(chat) || entryAtHand(clause, chat) || entryCalled(`${what} ${clause}`)
      return isThere
        ? null
        : {
            names: [what],
            there: entriesThere().map((title) => ({ title })),
            meant: ([entry = what]) => ({ ...found, what: entry }),
          }
    },
    // The number was said, or it is nothing to be changed.
    isStated: (_, clause) => tellsNumber(clause),
    order({ what = '', way = '' }, clause, chat) {
      const atHand = entryAtHand(clause, chat)
      const meant = atHand ?? entryNamedIn(what, clause)
      const isTaken = way
        ? /^(?:take|delete|remove|out)/.test(way)
        : says(clause, 'take', 'drop') || amountsIn(clause).length === 0
      const isChange = atHand !== null || !isTaken
      const anew = isChange ? measuredAnew(meant, way, clause) : ''
      if (anew) return { intent: 'log_action', life98: { action: 'log', text: anew } }
      // "Sorry, 26", right after petrol: a model may call that "fuel".
      const name = meant?.id ?? (hasJustLogged(chat) ? '' : what)
      const life98 = isChange
        ? { action: 'change' as const, what: name, text: way }
        : { action: 'delete' as const, what: name }
      return { intent: 'log_action', life98 }
    },
  },
]

/** "89.4 today", a week after "weight 90.1", and "yesterday 74.8", right after today's, change nothing that was so then. */
function measuredAnew(meant: LifeEntry | undefined, way: string, clause: string): string {
  const now = partsIn(Date.now(), userZone())
  const isToday = timesIn(clause).some(({ said }) => said.plusDays === 0)
  const day = isToday ? now : dayNamedIn(clause, now)
  const isOfOther = meant?.kind === 'health' && day !== null && meant.date !== dayText(day)
  const [amount = ''] = /\d.*/su.exec(way) ?? []
  return isOfOther && amount && !says(clause, 'mend', 'no', 'not', 'move') ? `${meant.metric} ${amount}` : ''
}

/** What is said after a note of one sentence may put that right, or tell the same of another place. A model writes another note. */
export function besideLastNote(text: string, clause: string, chat?: Chat): Order | null {
  const [hit, ...others] = notesAtHand(chat)
  const line = hit?.kind.textOf(hit.id).trim() ?? ''
  if (!hit || others.length > 0 || !isSentence(line)) return putRightLater(text, clause)
  if (saysTheSameOf(clause, text, line)) return hit.kind.order(hit.id, 'add', begunLarge(text))
  const place = { note: { id: hit.id, text: line }, line }
  return putsRight(clause, text, line) ? corrected(place, text, clause) : putRightLater(text, clause)
}

const isSentence = (text: string) => text !== '' && !text.includes('\n') && !isLine(text)

/** "Actually the spare key is at Tom's now", after a lot of other talk: it names what was kept itself, and no other note says the like. */
function putRightLater(text: string, clause: string): Order | null {
  const [note, ...others] = liveNotes(state.notes74).filter((one) => {
    const line = one.text.trim()
    return !isSecretNote(one) && isSentence(line) && wordsShared(line, clause) > 1 && putsRight(clause, text, line)
  })
  return note && others.length === 0 ? corrected({ note, line: note.text }, text, clause) : null
}

/** The only line of a note that shares a telling word with a message. */
function lineNear(message: string): Place | null {
  const places = [...contentWords104(message)].flatMap((word) => (word.length > 3 ? (lineAbout(word) ?? []) : []))
  const [first, ...others] = places
  return first && others.every(({ line }) => line === first.line) ? first : null
}

/** "The pool box at Hughes's is changed, mend his note": what the user calls it by stands there, or the line of somebody else would be lost. */
function lineMeant(what: string, clause: string): Place | null {
  const place = lineNear(clause)
  const heard = contentWords104(clause)
  const named = [...contentWords104(what)].filter((word) => heard.has(word)).join(' ')
  const title = liveNotes(state.notes74).find(({ id }) => id === place?.note.id)?.title ?? ''
  return place && (!named || wordsShared(named, `${title} ${place.line}`) > 0) ? place : null
}
