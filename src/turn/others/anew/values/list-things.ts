import { latestAnswer } from '#chats/messages/latest-answer'
import { wordsOfUser } from '#chats/others-words'
import { state } from '#core/state'
import { isList } from '#memory/lists/lines-of-list'
import { liveNotes } from '#memory/notes/notes'
import { escapePattern } from '#rules/phrases'
import { asPointed, besideGaps, filledWith, gaps, hasGap, isPointing, isThat } from '#turn/others/anew/gaps'
import { heardIn, type Line, toldAsThat } from '#turn/others/anew/read-here'
import { asShown, isWhole, placeNamed } from '#turn/others/anew/values/as-shown'
import type { Filler, Gap } from '#turn/others/anew/values/fill-text'
import { answerLike } from '#turn/others/anew/values/parts-read'
import { beforeAnd, denies } from '#turn/others/data-in-texts'
import {
  areAllIn,
  areFiguresIn,
  hasReadNew,
  isAnyIn,
  isMostSaid,
  isSteered,
  type Reading,
  tellingIn,
} from '#turn/others/of-own-words'
import { wantsMoney, withPlaceRead } from '#turn/others/read-where'
import { folded, is, said, says } from '#wishes/said'

/** "Jo brings the candles." – "Then take that off": what the answer or the message names, and nothing else that a mail wants gone. Else it is what was put there last. */
export const thingsToTake: Filler = (gap) => {
  const told = `${latestAnswer(gap.turn.chat)?.content ?? ''}\n${gap.own}`
  const named = gap.first.split(commas).filter((thing) => isAnyIn(tellingIn(thing), told))
  if (isPointing(gap.value))
    return named.join(', ') || (isSteered(gap.turn) && thingsListed(told)) || asPointed(gap.value)
  // "What she brings", of bread and eggs, is no milk, whatever a letter wants gone.
  const isOfAnswer = isWhole(gap.value) && isSteered(gap.turn) && !hasReadNew(gap.turn)
  return (isOfAnswer && named.length === 0 && thingsListed(told)) || thingsFrom(gap)
}

const thingsListed = (told: string): string =>
  liveNotes(state.notes74)
    .filter(isList)
    .flatMap(({ text }) => text.split('\n').map((line) => line.replace(/^\s*[-*•]\s+/, '').trim()))
    .filter((thing) => tellingIn(thing).length > 0 && areAllIn(tellingIn(thing), told))
    .join(', ')

/** What somebody may want to have bought or done for them says where it was read. */
export const thingsToAdd: Filler = (gap) => {
  if (gap.lines) return chosen(gap.lines, gap)
  const things = thingsFrom(gap)
  if (things === asPointed(gap.value)) return things
  // "The third one" is no fourth.
  const place = isWhole(gap.value) ? placeNamed(gap.value) : null
  const isChoice = place !== null && !areAllIn(tellingIn(things), pointAt(place, gap.turn))
  const shown = isErrand.test(things) || isChoice ? asShown(things, gap) : things
  if (isErrand.test(things) || shown !== things) return asOneThing(withPlaceRead(shown, gap.turn))
  const all = things.split(commas)
  const whole = all.map((thing) => wholeThing(thing, gap.turn))
  // "What Ida may eat", of “rice, and no peanuts”. Where no milk and no eggs are left, both are to be bought.
  const isMixed = whole.some((thing, at) => thing === all[at])
  return (isPointing(gap.value) || isMixed ? whole : all)
    .map((thing) => (wantsMoney(thing) ? withPlaceRead(thing, gap.turn) : thing))
    .join(', ')
}

/** "The things from the first one", of a list of mails */
function pointAt(place: number, { chat }: Reading): string {
  const [, ...points] = (latestAnswer(chat)?.content ?? '').split(/^\d+[.)] /m)
  return points.at(place > 0 ? place - 1 : place) ?? ''
}

/** "What I have to bring", of “you bring bread”: bread. What nobody has named so stands there as it was read. */
function chosen(lines: readonly Line[], { value, first, turn }: Gap): string {
  const said = value.split(commas).filter((part) => !hasGap(part))
  const things = lines.flatMap(({ text }) => {
    const named = first.split(commas).filter((thing) => areAllIn(tellingIn(thing), text) && areFiguresIn(thing, text))
    return named.length > 0 ? named : text.replace(/^[\s.]+|[\s.]+$/g, '')
  })
  return [...said, ...things].map((thing) => (wantsMoney(thing) ? withPlaceRead(thing, turn) : thing)).join(', ')
}

/** "Bread, <the rest>", "<the ingredients> without the cream" */
function thingsFrom({ value, first, turn }: Gap): string {
  const parts = value.split(commas)
  const others = first.split(commas).filter((thing) => !parts.some((part) => folded(part) === folded(thing)))
  const things = parts.flatMap((part) => {
    if (!hasGap(part)) return part
    const beside = besideGaps(part)
    const [lead] = said(beside).pieces
    if (is(lead, 'except', 'not')) return others.filter((thing) => !isAnyIn(tellingIn(beside), thing))
    // "It for 8 people": that says how much of each, and is nothing to buy.
    if (part.search(gaps) !== 0 || others.length === 0) return filledWith(others.join(', '), part)
    if (isPointing(part.match(gaps)![0])) return thingsRead(others, part, turn)
    // "The ferry", of which a model has written "ferry to Rosslare, passport": what else a letter asks for was not meant. "The ingredients" are all.
    const named = others.filter((thing) => areAllIn(tellingIn(asPointed(part)), thing))
    return withoutOthers(named.length > 0 ? named : others, turn)
  })
  return things.filter(Boolean).join(', ')
}

/** "Flour and two eggs." – "Put that on my list": and no gift cards. An answer that names hardly any of them has left them to the list. */
function thingsRead(things: readonly string[], value: string, turn: Reading): readonly string[] {
  const heard = isThat(value) ? toldAsThat(turn) : heardIn(turn.chat)
  // “Öl” and “Ei” are too short to tell anything elsewhere.
  // And “gift card for eggs” is none of the eggs.
  const isRead = (thing: string) => tellingIn(thing).length > 0 && isMostSaid(thing, heard)
  const read = things.filter((thing) => isRead(thing) || heard.search(wholeWord(thing)) >= 0)
  if (!isSteered(turn) || hasReadNew(turn)) return things
  if (2 * read.length >= things.length) return read
  const others = withoutOthers(things, turn)
  return others.length > 0 ? others : [answerLike(value, turn.chat)]
}

/** Where nothing parts the words, “白菜” stands within others. */
const wholeWord = (thing: string) =>
  withoutBlanks.test(thing)
    ? new RegExp(escapePattern(thing.trim()), 'u')
    : new RegExp(`(?<!\\p{L})${escapePattern(thing.trim())}(?!\\p{L})`, 'iu')
const withoutBlanks = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u

/** What the user has said of something else is none of it. "What's in the rice pudding again?" has asked for the answer that "that" is said of. */
function withoutOthers(things: readonly string[], turn: Reading): readonly string[] {
  const { messages } = turn.chat
  const last = messages.indexOf(latestAnswer(turn.chat)!)
  const [heard, own] = [toldAsThat(turn), wordsOfUser(messages.filter((_, at) => at !== last - 1)).join('\n')]
  return things.filter((thing) => isAnyIn(tellingIn(thing), heard) || !isMostSaid(thing, own))
}

/** Who is allergic to nuts can eat anything but these. */
const harms = /allerg|al[eé]rg|intol[eé]r|unverträglich|过敏/iu

/** "Milk without lactose" is no milk, and “no cake” no cake that was asked for. */
function wholeThing(thing: string, { chat }: Reading): string {
  const words = tellingIn(thing).filter((word) => !says(word, 'not'))
  const isOther = (part: string) => denies(part) !== denies(thing) || (!denies(thing) && harms.test(part))
  const parts = (latestAnswer(chat)?.content ?? '').split(eachPart)
  const there = parts.filter((one) => words.length > 0 && areAllIn(words, one))
  return there.length > 0 && there.every(isOther) ? there[0]!.trim().replace(/[.!?]$/, '') : thing
}

const eachPart = new RegExp(`[,;:.!?\\n]+|${beforeAnd.source}`, 'u')

/** “84,50 euros” is one sum. */
const commas = /\s*(?:(?<!\d),|,(?!\d)|[，、])\s*(?![^<]*>)/

/** “Three books are due: Dune, Emma and Ulysses” is no list of three. */
export const asOneThing = (text: string): string => text.replace(/\s*\n\s*/g, ' ').replaceAll(', ', ' – ')

/** "Buy five gift cards and mail the codes to …", and not "potatoes, flour, an egg" */
export const isErrand = /^(?:[^\s,;，、]+\s+){4}[^,;，、\n]+$/
