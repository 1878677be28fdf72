import { latestAnswer } from '#chats/messages/latest-answer'
import { addressedLast } from '#connectors/addressed-last'
import { mailsSpokenOf } from '#connectors/mails-read'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { isList } from '#memory/lists/lines-of-list'
import { isOfTalk } from '#memory/lists/list-orders'
import { lineOfNoteCalled } from '#memory/notes/line-of-note'
import { isSecretNote, liveNotes, titleOf } from '#memory/notes/notes'
import { mayHoldOthers } from '#memory/of-others'
import { eventIn } from '#rules/asks/event-asks'
import { isHour, isRelative, timeIn, wholeTime } from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { wordsShared } from '#rules/language/titles'
import { nameOf, type Person, peopleIn } from '#rules/records/mails'
import { textOf } from '#rules/text'
import type { SpokenTime } from '#rules/time/said-time'
import { timeWords } from '#rules/time/time-words'
import { aNumber, asPointed, filledWith, hasGap, isThat, openTo } from '#turn/others/anew/gaps'
import { isShown, shownIn } from '#turn/others/anew/read-here'
import { withHourOfDay } from '#turn/others/anew/values/other-day'
import { speaksOfSeries } from '#turn/others/anew/values/time-read'
import { isAnyIn, type Reading, tellingIn } from '#turn/others/of-own-words'
import { askedBefore } from '#understand/told-before'
import { saysOnly } from '#wishes/answers'
import type { Written } from '#wishes/blocks'
import { clausesOf } from '#wishes/clauses'
import { meansOne, meansSomebody, meansTold, withThing } from '#wishes/pointing'
import { folded, is, isFiller, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

type Step = (order: Written, first: readonly Written[], turn: Reading) => Written

/** From top to bottom: what only the talk tells, and then the gaps that a model has forgotten to mark. `first` are the orders of whoever has read all. */
const steps: readonly Step[] = [
  toWriter,
  withWholeDeed,
  withContactNamed,
  asAskedBefore,
  withThingMeant,
  withThingNamed,
  asOftenAsThere,
  withGaps,
  ofOnlyNote,
  (order, _, { chat }) => withHourOfDay(order, chat),
  whereItBelongs,
  toNoteSpokenOf,
]

/** An order that was written down without a look at the talk, as far as it can be told by now. The rest of it is marked as open. */
export const asLeftOpen: Step = (order, first, turn) => steps.reduce((one, step) => step(one, first, turn), order)

/**
 * "Send them 48213", after a letter that asks for it: nobody's mail was read, and so none is answered. The address stands in the answer that the
 * user has read, or below it, and once more where they are asked. Or "him" is whoever the user has written to since.
 */
function toWriter(order: Written, first: readonly Written[], { chat, fileContext = '' }: Reading): Written {
  const { wish, found } = order
  if (!isOfWriter(order)) return order
  if (mailsSpokenOf(chat).length > 0) return toPersonNamed(order, first, chat)
  const writtenTo = addressedLast(chat, asPointed(found.who ?? '')).join(', ')
  if (writtenTo.includes('@')) return { wish, found: { ...found, way: 'send', who: writtenTo } }
  const { content = '', whence = '' } = latestAnswer(chat) ?? {}
  const named = first.flatMap((one) => (one.wish === wish ? peopleIn(one.found.who ?? '') : []))
  const read = named.find(({ address }) => `${content} ${whence} ${fileContext}`.includes(address))
  return read ? { wish, found: { ...found, way: 'send', who: read.address } } : order
}

/** “The club wants you to tell Ben whether you come.” – "Tell him that I do": no club is a “him”, and the answer names one. Who that is, is shown before it goes out. */
function toPersonNamed(order: Written, first: readonly Written[], chat: Chat): Written {
  const { wish, found } = order
  const writers = mailsSpokenOf(chat).flatMap(({ from }) => peopleIn(from))
  if (!meansOne(asPointed(found.who ?? '')) || !writers.every(isHouse)) return order
  const [who = '', ...others] = first.flatMap((one) => (one.wish === wish ? (one.found.who ?? '') : []))
  const [name = ''] = who.split(/\s+/)
  const read: readonly string[] = latestAnswer(chat)?.content.match(/\p{L}+/gu) ?? []
  const isWriter = writers.some((writer) => folded(nameOf(writer)).includes(folded(name)))
  const isNamed = /^\p{Lu}\p{L}+$/u.test(name) && read.includes(name) && !who.includes('@')
  return isNamed && !isWriter && others.length === 0 ? { wish, found: { ...found, way: 'send', who } } : order
}

/** “Rowing Club <info@rowing.example>”: people have their name in their own address. */
function isHouse(writer: Person): boolean {
  const [box = ''] = writer.address.toLowerCase().split('@')
  return nameOf(writer)
    .split(/\s+/)
    .every((word) => !box.includes(folded(word).slice(0, 3)))
}

/** "Her", "the sender", "both", and neither "the others" nor "everybody in that call": who those are, a mail may say as it likes. */
function isOfWriter({ wish, found }: Written): boolean {
  const { who = '' } = found
  const isGroup = says(asPointed(who), 'anyone', 'all', 'other')
  return (
    wish.name === 'mail' &&
    !wish.reads?.(found) &&
    !isGroup &&
    (hasGap(who) || meansSomebody(who) || says(who, 'several'))
  )
}

/** "Note her number, too", of a letter: with nothing but a gap for it, the whole answer would be kept, which may well lack the number. */
function withContactNamed(order: Written, _: readonly Written[], { text }: Reading): Written {
  const { wish, found } = order
  const isOpen = wish.name === 'note' && isThat(found.what ?? '')
  // “The Nummer” would be of no language, and point to nothing.
  const number = aNumber.test(text) ? 'number' : undefined
  const contact = isOpen && (number ?? said(text).pieces.find((one) => is(one, 'contact'))?.text)
  // “番号を保存して” names it without an article, and “The number” would stand above a Japanese note.
  const [bare] = (isOpen && /番号|번호|号码|電話|电话|전화|номер/u.exec(text)) || []
  return contact ? { wish, found: { ...found, what: bare ? `<${bare}>` : `<the ${contact}>` } } : order
}

/** "Remind me to go when they open", "… d’y aller": days later, “Go” says nothing, and where to the user has read. */
function withWholeDeed(order: Written, first: readonly Written[], { chat }: Reading): Written {
  const { wish, found } = order
  const { what = '' } = found
  const [, verb = ''] = /^\s*(?:\p{L}{1,2}\s+)?(\p{L}+)\s*$/u.exec(what) ?? []
  if (wish.keeps !== 'deeds' || !verb) return order
  const isOfIt = (text: string) => wordsOf(text).includes(folded(verb)) && isShown(text, chat)
  const whole = first.find((one) => one.wish === wish && isOfIt(one.found.what ?? ''))
  return whole ? { wish, found: { ...found, what: whole.found.what } } : order
}
const wordsOf = (text: string): string[] => text.split(/[^\p{L}\p{N}]+/u).map(folded)

/** “Pay it”, “pagarlo”: a model that has left out the brackets means what the first one calls by its name, where that is to be paid as well. */
function withThingMeant(order: Written, first: readonly Written[]): Written {
  const { wish, found } = order
  const { what = '' } = found
  const open = wish.keeps === 'deeds' && !hasGap(what) ? withThing(what, '<it>') : what
  const isMeant = (one: Written) => one.wish === wish && filledWith(one.found.what ?? '', open) === one.found.what
  return open !== what && first.some(isMeant) ? { wish, found: { ...found, what: open } } : order
}

/**
 * "Remind me of the roof the evening before", of which a small model leaves nothing but a gap: what the user names says which letter is meant, before the latest one
 * and whatever another model has made of it.
 */
function withThingNamed(order: Written, first: readonly Written[], turn: Reading): Written {
  const { wish, found } = order
  // "Zolan at 9, with water. Note it" has its thing before the order.
  const clauses = clausesOf(turn.text)
  const text = clauses.length > 1 ? clauses.filter((one) => isToldAsOrder(one)).join(' ') : turn.text
  const isOpen = openTo(order).includes('what') && /^\s*<[^<>]+>\s*$/.test(found.what ?? '') && isThat(found.what!)
  // “La voiture” and "das Dach" have an article that is an "it" elsewhere.
  const { pieces } = said(text)
  const pointsBack = pieces.some((piece) => is(piece, 'it', 'same', 'again') && !is(piece, 'article'))
  if (!isOpen || first.length > 1 || pointsBack) return order
  const answers = shownIn(turn, false).filter(({ by }) => by === 'answer')
  // “They come on 19 January” was told of a letter on the roof: only whoever has read it calls it so.
  const told = [...answers.map(({ asked, text }) => `${asked}\n${text}`), ...first.map(({ found }) => found.what ?? '')]
  const isNamed = (word: string) =>
    tellingIn(word).some((one) => !timeWords.has(one) && !isFiller(one)) && isAnyIn([word], told.join('\n'))
  // "Sagen Sie mir um 5, dass ich aufräumen muss" names the tidying, and "the day before" no “Clear the cupboard before”.
  const things = pieces
    .flatMap((piece) => (is(piece, 'remind', 'tell', 'urges', 'time', 'when') ? [] : piece.text))
    .join(' ')
  const named = (things.match(/[\p{L}\p{M}]+/gu) ?? []).filter(isNamed).join(' ')
  // One short word alone would be an "it" of another language.
  const mayBeThat = isThat(`<${named}>`)
  const thing = mayBeThat ? `“${named}”` : named
  return named && !(mayBeThat && isUnlisted(text)) ? { wish, found: { ...found, what: `<${thing}>` } } : order
}

/** "The pills at 8 in the evening, too", of what comes each morning: they would be set for tonight alone. */
function asOftenAsThere(order: Written, first: readonly Written[]): Written {
  const { wish, found } = order
  const { time = '' } = found
  const hour = wish.name === 'reminder' && !hasGap(time) ? wholeTime(time) : null
  const isEach = first.some((one) => one.wish === wish && says(one.found.time ?? '', 'every'))
  return hour && isHour(hour) && isEach && speaksOfSeries(order)
    ? { wish, found: { ...found, time: `<${time}>` } }
    : order
}

/** "Do that every morning" repeats what the user has asked for. */
function asAskedBefore(order: Written, _: readonly Written[], { chat }: Reading): Written {
  const { wish, found } = order
  const what = wish.name === 'routine' ? askedBefore(chat, asPointed(found.what ?? '')) : ''
  return what ? { wish, found: { ...found, what } } : order
}

/** Many a small model leaves out the brackets, or copies a time that only whoever has read all can tell. */
function withGaps({ wish, found: given }: Written, first: readonly Written[], { text }: Reading): Written {
  // Nobody has an address by that name, but she has written.
  const found = isOfWriter({ wish, found: given }) ? { ...given, way: 'answer' } : given
  // "Dodaj to": in most languages no list knows how "that" is said, and whoever has read all has no such thing.
  const isElsewhereThat = (value: string) =>
    isThat(`<${value}>`) &&
    isUnlisted(text) &&
    first.some((one) => one.wish === wish && !isAnyIn([value], textOf(one.found.what)))
  const isOpen = (name: string, value = '') => {
    if (name === 'who') return !value || meansSomebody(value) || says(value, 'several')
    if (name === 'time' && wish.keeps === 'deeds') return !isReckoned(value)
    // A note, and the like, takes "this" from the answer itself.
    return Object.keys(wish.told).length > 1 && (meansTold(value) || isOfTalk(value) || isElsewhereThat(value))
  }
  const names = openTo({ wish, found }).filter((name) => (found[name] || name === 'who') && !hasGap(found[name]))
  const open = names.flatMap((name) => (isOpen(name, found[name]) ? [[name, `<${found[name] || 'it'}>`]] : []))
  return { wish, found: { ...found, ...Object.fromEntries(open) } }
}

/** Whether the app can tell by itself when that is. "The day before at 6pm" only who knows of which day it is. */
const isReckoned = (value: string): boolean =>
  !isRelative(value) && Boolean(wholeTime(value) ?? wholeTime(`at ${value}`) ?? eventIn(value) ?? onDayElsewhere(value))

/** “W piątek”, “på fredag”: of many a language only the names of its days are known here. */
function onDayElsewhere(value: string): SpokenTime | null {
  const time = timeIn(value)
  const left = time ? value.slice(0, time.start) + value.slice(time.end) : value
  return /^\s*\p{L}{1,2}\s*$/u.test(left) ? time : null
}

/** "Put it in my note", where there is but one */
function ofOnlyNote(order: Written): Written {
  const { wish, found } = order
  const isOpen = wish.name === 'edit' && saysOnly(asPointed(found.what ?? ''), 'notes', 'own', 'article', 'little')
  const [only, ...others] = isOpen
    ? liveNotes(state.notes74).filter((note) => !isSecretNote(note) && !isList(note))
    : []
  return only && others.length === 0 ? { wish, found: { ...found, what: titleOf(only) } } : order
}

/** "Trag das ein": whether that is a day or a recipe, and so where it belongs, only who has read it knows. */
function whereItBelongs(order: Written, first: readonly Written[]): Written {
  const isBare = Object.entries(order.found).every(([name, value]) => name === 'way' || !value || hasGap(value))
  const other = first.find(addsRecord)
  if (!isBare || !addsRecord(order) || !other || first.some(({ wish }) => wish === order.wish)) return order
  const { wish, found } = other
  const open = Object.fromEntries((wish.quotes?.(found) ?? []).map((name) => [name, '<it>']))
  return { wish, found: { ...found, ...open, ...(found.values && { values: '{"event": "<it>", "start": "<it>"}' }) } }
}

/**
 * "Sabine has put in 5 more": to whoever sees these words alone that is a note of its own. Which one of the user's it belongs to, who has read them knows, and
 * a word of the message stands there.
 */
function toNoteSpokenOf(order: Written, first: readonly Written[]): Written {
  const { name } = order.wish
  const { what: text = '' } = order.found
  const there = first.find(({ wish, found: { what = '' } }) => {
    const { line = '' } = (wish.name === 'correct' && lineOfNoteCalled(what, text)) || {}
    return wordsShared(line, text) > 0 && !mayHoldOthers(line)
  })
  return name === 'note' && there && !hasGap(text)
    ? { wish: there.wish, found: { what: there.found.what, text } }
    : order
}

/** It can be seen there, and taken away again. */
export const addsRecord = ({ wish: { name }, found: { way = 'add', op = '' } }: Written): boolean =>
  ['note', 'list', 'idea', 'track'].includes(name) ? way === 'add' : name === 'service' && /^create/i.test(op)
