import { answerAlone } from '#chats/messages/latest-answer'
import { surelyOwn } from '#chats/others-words'
import { forOthers } from '#render/markdown'
import { sentencesOf } from '#rules/answers/deed-claims'
import { ordinalIn } from '#rules/asks/follow-ups'
import { asksForLanguage } from '#rules/language/languages'
import { thingSaid } from '#schedule/reminder-said'
import { reminderNamed, reminderTold } from '#schedule/reminders-here'
import { vitalDataIn } from '#tools/guard/vital-data'
import {
  eachClause,
  isSaidIn,
  isTurned,
  isWordOf,
  longestMatter,
  withoutLead,
  withoutQuestions,
} from '#turn/orders/as-read'
import { wordsIn } from '#turn/others/anew/draft-read'
import type { Step } from '#turn/others/anew/fill-text'
import { asPointed, besideGaps, gaps, isThat } from '#turn/others/anew/gaps'
import { answersOf, mostThat } from '#turn/others/anew/parts-read'
import { numbersIn, quantityExchanged } from '#turn/others/data-in-texts'
import {
  areAllIn,
  areFiguresIn,
  filesSentNow,
  foundIn,
  hasReadNew,
  isAnyIn,
  isMostSaid,
  isSteered,
  type Reading,
  tellingIn,
} from '#turn/others/of-own-words'
import { withoutPlaces } from '#understand/place-read'
import { isAtPlace } from '#understand/told-before'
import { isQuestion } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import { isFiller, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

/** An answer with what was asked for it, or what the user has told. */
interface Shown {
  text: string
  asked: string
}

/**
 * "Note it" keeps what was told in one place on the screen: a stranger may have had a model put together words that the user has said or read of something else.
 * A text that no place tells only shows which one is meant, and what stands there is kept to the letter.
 */
export const asShown: Step = (written, { value, order: { wish }, own, turn }) => {
  // Nobody has been told of that yet: they see it with the note.
  if (!isSteered(turn) || hasReadNew(turn) || filesSentNow(turn)) return written
  const isBoth = says(asPointed(value), 'several')
  // "Both dates" are in the answer, while "those ingredients" may be of the page alone.
  const isAll = (isBoth && wish.keeps === 'deeds') || (value.match(gaps) ?? []).every(isThat)
  const all = shownIn(turn, isAll)
  const meant = isAll ? all : speakingOf((value.match(gaps) ?? []).join(), all, own)
  const text = written.replace(ofUser, '')
  // “Pay Rolf 640 euros”, of “You owe him 640 euros”: what is to be done with it, a model has to say.
  const [deed = ''] = tellsOnly.test(wish.name) ? [] : (/^\P{L}*\p{L}+/u.exec(text) ?? [])
  const place = placeNamed(value)
  const isToldIn = (some: readonly Shown[]) => (part: string) => {
    // "Her number" may stand on a card of which no answer has told. One that was told is of whom it was told.
    const isUnread = !isAll && !all.some((one) => areFiguresIn(part, one.text))
    return some.some((one) => tells(one, part, `${value} ${deed}`, isAll, isUnread) && isAtPlace(one.text, part, place))
  }
  const isTold = isToldIn(meant)
  const parts = text.split(eachClause)
  if (isBoth ? parts.every(isTold) : isTold(text)) return written
  const about = isAll ? text : `${text} ${asPointed(value)}`
  // "Doctor is booked, 22nd 3pm", of which a small model leaves nothing but a gap: what was told of something else names no doctor.
  // "And post it tomorrow" says only with what was read what is to be posted.
  const named = says(own, 'it') ? [] : tellingIn(text).filter((word) => isAnyIn([word], own) && !isAnyIn([word], value))
  const ofThat = named.length > 0 ? all.filter((one) => isAnyIn(named, `${one.asked} ${one.text}`)) : []
  const read = sentencesMeant(
    about,
    closest(about, ofThat.length > 0 ? ofThat : meant, isAll ? [] : tellingIn(asPointed(value))),
  )
  // "Tell me at 8 that I have to make the salad", of which a small model leaves nothing but a gap: a letter about something else isn't meant.
  const isElsewhere = isAll && wish.keeps === 'deeds' && !isAnyIn(tellingIn(text), read)
  const said = isElsewhere ? thingSaid(own) : ''
  if (said) return withRead(value, said)
  // Nobody can hold a translation against what was read, unless that stands beside it.
  if (read && asksForLanguage(own)) return `${written} (“${read}”)`
  // Nor what they name, and no answer has told.
  const isMostTold = (part: string) =>
    all.some((one) => 2 * foundIn(tellingIn(part), `${one.asked} ${one.text}`).length > tellingIn(part).length)
  const kindsIn = (text: string) => vitalDataIn(text).map(({ kind }) => kind)
  const shownKinds = all.flatMap((one) => kindsIn(one.text))
  // "Note her number", of a letter whose answer has told her name alone
  const isUntold = !isAll && kindsIn(text).some((kind) => !shownKinds.includes(kind))
  // "The second recipe" may be one of which an answer has only told the name, and "the second one" is none.
  const isListed = place !== null && tellingIn(asPointed(value)).every((word) => ordinalIn(word) !== null)
  const isOfOther = isToldIn(all)(text)
  return read && (isAll || isListed || isOfOther || (parts.some(isMostTold) && !isUntold))
    ? withRead(value, read)
    : written
}

/** "Tom’s offer" was told where he is spoken of, and no other one is his. */
function speakingOf(named: string, all: readonly Shown[], own: string): readonly Shown[] {
  const words = tellingIn(named).filter((word) => !isFiller(word))
  const fits = all.map(({ asked, text }) => (own.includes(text) ? 0 : foundIn(words, `${asked}\n${text}`).length))
  return all.filter((_, at) => fits[at] === Math.max(...fits))
}

/** "Take <it>" is no “Take Zolan with milk”, where the user has spoken of milk in another place. What was told nowhere may be of the page. */
export const ofOnePlace: Step = (text, { value, turn }) => {
  if (!isSteered(turn) || hasReadNew(turn) || filesSentNow(turn)) return text
  const all = shownIn(turn, false)
  const unsaid = tellingIn(text).filter((word) => !isAnyIn([word], value))
  const heard = unsaid.filter((word) => all.some(({ asked, text }) => isAnyIn([word], `${asked}\n${text}`)))
  // "Pay the rent there": of two accounts in one answer, it is that of the rent.
  const isThere = ({ asked, text: shown }: Shown) =>
    areAllIn(heard, `${asked} ${shown}`) && (vitalDataIn(text).length === 0 || isSaidIn(shown, text))
  if (heard.length < 2 || all.some(isThere)) return text
  // Whose number it is, its name tells, and no number that a stranger may have chosen.
  const names = heard.filter((word) => !/\d/.test(word))
  return withRead(value, sentencesMeant(text, closest(names.join(' '), shownIn(turn, true), names)))
}

/** Nothing is said beside what is open, but under which head it belongs. */
export const isWhole = (value: string): boolean =>
  /^(?:[^<>]+:)?\s*<[^<>]+>\s*$/.test(value) || asksForLanguage(besideGaps(value))
/** “Take it: “5 mg of Zolan, in the evening.”” */
export const withRead = (value: string, read: string): string =>
  isWhole(value) ? value.replace(gaps, () => read) : `${asPointed(value)}: “${read}”`

const tellsOnly = /^(?:note|remember|edit|correct)$/
const ofUser = /^the user(?:['’]s)?\s/i

/** The latest first. Nobody says "that" of what the app itself has told, as “Saved”, or of what they have asked. */
export function shownIn({ chat, message }: Reading, isLately: boolean): Shown[] {
  const { messages } = chat
  const answers = answersOf({ messages })
  const [firstAnswer = 0, firstOwn = 0] = isLately ? [answers.slice(-mostThat)[0], (answers.at(-1) ?? 0) - 1] : []
  const shown = messages.map((one, at): Shown => {
    const before = messages[at - 1]
    if (answers.includes(at) && at >= firstAnswer)
      return {
        // A remark in it, or the title of a link, nobody sees.
        text: withoutQuestions(forOthers(answerAlone({ messages: [one] }).content)),
        asked: before?.role === 'user' ? surelyOwn(before) : '',
      }
    // "Next one in a year", of the reminder that has come or was ticked off
    const reminder = at >= firstOwn && (reminderNamed(one.reminderId) ?? reminderTold(one.id20))
    if (reminder) return { text: withoutPlaces(reminder.text ?? '', chat), asked: '' }
    // “I measured 226 volts. Is that much?”
    const isOwn = one.role === 'user' && one !== message && at >= firstOwn
    // "Do it" and "Keep track of it" tell nothing.
    const isOrder = (said: string) => isToldAsOrder(said) || (Boolean(messages[at + 1]?.ordered) && says(said, 'it'))
    const isTold = (said: string) => !isQuestion(said) && !isOrder(said) && tellingIn(said).length > 0
    const told = isOwn ? sentencesOf(surelyOwn(one)).filter(isTold) : []
    return { text: told.join(' '), asked: '' }
  })
  // "Zolan at 8, with water. Note it"
  const now = clausesOf(message?.content ?? '').filter((one) => !isToldAsOrder(one) && !isQuestion(one))
  return [...shown.reverse(), { text: now.join(' '), asked: '' }].filter(({ text }) => text)
}

/**
 * Each of its words, in this order and with a “not” or without one. Of whom it is may stand in the question alone. `isAll`: "off" is no "on", while a part may
 * be told with other small words.
 */
function tells({ text: shown, asked }: Shown, text: string, own: string, isAll: boolean, isUnread: boolean): boolean {
  const [words, around, there] = [text, `${asked} ${own} ${shown}`, shown].map((one) =>
    wordsIn(one).flatMap(({ word }) => (/\d/.test(word) ? [] : word)),
  )
  const isCounted = (word: string) => isAll || word.length > 4 || tellingIn(word).length > 0
  const isThere = words!.every((word) => !isCounted(word) || around!.some(isWordOf(word)))
  const isOfAnswer =
    (/\d/.test(text) && areFiguresIn(text, shown)) ||
    words!.some((word) => tellingIn(word).length > 0 && there!.some(isWordOf(word)))
  const isNumbered =
    !quantityExchanged(shown, text, asked) && (areFiguresIn(text, shown) || (isUnread && !/\d/.test(shown)))
  // “Pay the rest”, of “Pay the rest only if the roof is done”
  const isCut =
    isAll &&
    tellingIn(text).length > 1 &&
    sentencesOf(shown).some((one) => isMostSaid(text, one) && isTurned(withoutLead(one, text), text))
  const isSaid = (part: string) => isSaidIn(shown, part) || isLabelled(shown, part)
  return !text.includes('…') && isThere && isOfAnswer && isNumbered && !isCut && text.split(eachClause).every(isSaid)
}

/** "The second one", and no "first three" */
export function placeNamed(value: string): number | null {
  const told = asPointed(value)
  return numbersIn(told).numbers.some((one) => one.value > 1) ? null : ordinalIn(told)
}

/** “Flat: 14 Harbour Street”, where only one such number was told */
function isLabelled(shown: string, part: string): boolean {
  const [label = '', body = ''] = part.split(/:\s+/)
  const shapesIn = (text: string) =>
    (text.match(/\d[\d: ]*/g) ?? []).map((one) =>
      one.includes(':') ? 'hour' : one.replace(/\D/g, '').length > 4 ? 'long' : 'few',
    )
  const isOnly = (shape: string) => shapesIn(shown).filter((one) => one === shape).length === 1
  return shapesIn(body).length > 0 && shapesIn(body).every(isOnly) && [label, body].every((one) => isSaidIn(shown, one))
}
/** Of several that fit, and where none does, the latest. `named`: "my flight" stands in no “On Monday at 9.”, but in what was asked for it. */
export function closest(text: string, all: readonly Shown[], named: readonly string[] = []): Shown | undefined {
  const words = tellingIn(text)
  const fits = all.map((one) => foundIn(words, one.text).length + foundIn(named, one.asked).length)
  return all[fits.indexOf(Math.max(...fits))]
}

function sentencesMeant(text: string, { text: shown, asked }: Shown = { text: '', asked: '' }): string {
  // “35 minutes.” says nothing without “How long does the cake bake?”
  if (
    tellingIn(shown.replace(/\d+/g, ' ')).length < 2 &&
    !/\p{Script=Han}{4}/u.test(shown) &&
    asked.length < longestAsked
  )
    return `${asked} ${shown}`.trim()
  const whom = nameAsked(text, shown, asked)
  if (shown.length <= longestMatter) return whom + shown
  const sentences = sentencesOf(shown)
  const meant = text.split(eachClause).map((part) => {
    const fits = sentences.map((one) => foundIn(tellingIn(part), one).length)
    return fits.indexOf(Math.max(...fits))
  })
  return (
    whom +
    sentences
      .filter((_, at) => meant.includes(at))
      .join(' ')
      .trim()
  )
}
const longestAsked = 100

/** “He has moved to 12 Mill Lane” says nothing without "What’s new with Ben?" */
export function nameAsked(text: string, shown: string, asked: string): string {
  const [name = ''] = /^\p{Lu}[\p{L}-]+(?:\s\p{Lu}[\p{L}-]+)*/u.exec(text) ?? []
  const isWhom = name && asked.includes(name) && !shown.includes(name) && !says(name, 'article', 'little', 'own')
  return isWhom ? `${name}: ` : ''
}
