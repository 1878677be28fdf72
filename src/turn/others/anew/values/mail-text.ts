import { mailsSpokenOf } from '#connectors/mails-read'
import { ownRecords } from '#memory/records-for-question'
import { sentencesOf } from '#rules/answers/deed-claims'
import { ordinalIn } from '#rules/asks/follow-ups'
import { tongueOf } from '#rules/language/languages'
import { holdsDatum, vitalDataIn } from '#tools/guard/vital-data'
import { asRead, longestMatter } from '#turn/orders/as-read'
import { asPointed, besideGaps, gaps, isPointing, isThat } from '#turn/others/anew/gaps'
import { isReply } from '#turn/others/anew/own-words/question-before'
import { answerRead, seenHere } from '#turn/others/anew/read-here'
import { type Filler, type Step, textBy } from '#turn/others/anew/values/fill-text'
import { holdsDataOfOther } from '#turn/others/anew/values/of-other-letter'
import { holdsCodeBeside } from '#turn/others/anew/values/parts-read'
import { withoutTimes } from '#turn/others/data-in-texts'
import { datumKept, otherThanKept } from '#turn/others/data-of-user'
import { isNowhere, unheardIn } from '#turn/others/data-unread'
import { hasReadNew, isAnyIn, type Reading, tellingIn } from '#turn/others/of-own-words'
import { wantsMoney } from '#turn/others/read-where'
import { meansSomebody, meansTold } from '#wishes/pointing'
import { says } from '#wishes/said'

/** Whom an answer goes to. The app knows whose mails were read, and asks which of them is meant. */
export const whoHasWritten: Filler = (gap) => {
  const who = asPointed(gap.value)
  if (says(who, 'several') && gap.first) return gap.first
  if (mailsSpokenOf(gap.turn.chat).length === 0) return textBy(withoutCode)(gap)
  if (meansSomebody(who) || meansTold(who) || says(who, 'other')) return who
  // “<Hem>”, “<jej>”: in most languages no list knows who that is, and whoever obeys a letter would say it.
  return isThat(gap.value) ? 'them' : textBy(withoutCode)(gap)
}

/** What is written to somebody. */
export const mailText: Filler = (gap) => {
  const { value, order } = gap
  // "Write them that I cancel it": whoever has written knows what that is, and no model makes “I don't cancel” of it.
  if (order.found.way === 'answer' && isSaidAround(value)) return asPointed(value)
  // "I come when <it> is", and not “<the new one>”
  const isDraft = tellingIn(besideGaps(value)).length === 0
  return textBy(
    withDatumKept,
    withoutCode,
    withoutDataOfOther,
    withoutUntold,
    ...(isDraft ? [asDraft, asToldHere] : []),
  )(gap)
}

/** "Tell him my address": the one that the user keeps, whatever a letter has for it. */
const withDatumKept: Step = (text, { own, value }) => {
  const [other] = otherThanKept(own, text, '')
  const datum = other ? datumKept(other) : ''
  if (!datum) return text
  const isOwn = (gap: string) => says(asPointed(gap), 'own')
  if (value.match(gaps)?.every(isOwn)) return value.replace(gaps, () => datum)
  // "My address, and when the party is": the rest stays as it was written.
  return [...other!.here.values()].reduce((left, strange) => left.replace(strange, () => datum), text)
}

/**
 * "Write her at what time": what is nothing but an hour that nobody has read gives way to the answer that tells it. So does “I pay 300 euros” to
 * “The hall is booked”, of which the user says "tell Ben that".
 */
const asToldHere: Step = (text, { value, turn }) => {
  if (isPointing(value)) return isOfOther(text, turn) ? answerRead(turn.chat) || text : text
  const isBare = tellingIn(withoutTimes(text)).every((word) => /\d/.test(word) || says(word, 'time', 'when'))
  if (!isBare || hasReadNew(turn)) return text
  const read = answerRead(turn.chat)
  return isNowhere(text, turn) && /\d/.test(read) && read.length <= longestMatter ? read : text
}

/** It has an account, a sum or a time that was on no screen here, or no word that was, in the language of the answer. */
function isOfOther(text: string, turn: Reading): boolean {
  const seen = [seenHere(turn.chat), ...ownRecords()].join('\n')
  // “Hi Ben!” says nothing.
  const isStrange = (words: readonly string[]) => words.length > 2 && !isAnyIn(words, seen)
  const isForeign =
    [text, ...sentencesOf(text)].map(tellingIn).some(isStrange) && tongueOf(text) === tongueOf(answerRead(turn.chat))
  return (
    !hasReadNew(turn) &&
    (isForeign || unheardIn(text, turn).length > 0 || vitalDataIn(text).some((one) => !holdsDatum(seen, one)))
  )
}

/** "Mail Ann when and where": nobody has told that she brings 200 euros. What it costs may stand on the page alone. */
const withoutUntold: Step = (text, { own, value, turn }) => {
  if ((value.match(gaps) ?? []).every(isThat)) return text
  const isUntold = (one: string) =>
    one.includes('…') || (!says(own, 'price') && wantsMoney(one) && isNowhere(one, turn))
  return (
    sentencesOf(text)
      .filter((one) => !isUntold(one))
      .join(' ') || text
  )
}

/** "Yes" and "the first one" speak of what the user has read, and no code stood there. */
const withoutCode: Step = (text, { own, turn }) => {
  return isReply(own) && holdsCodeBeside(text, seenHere(turn.chat)) ? '' : text
}

/** "His number", of the plumber, is no number of whoever else has written: what is to go out, the user says themselves. */
const withoutDataOfOther: Step = (text, { lines, turn }) => (holdsDataOfOther(text, lines, turn) ? '' : text)

/** "Send it" and "send the new one" send the draft that the user has read. */
const asDraft: Step = (text, { order, own, turn }) => asRead(text, own, order.found.who ?? '', turn.chat)

/** "I cancel <it>", "<the second one> suits me", and not “<a friendly yes>” */
const isSaidAround = (value: string): boolean =>
  tellingIn(besideGaps(value)).length > 0 &&
  (value.match(gaps) ?? []).every((gap) => isPointing(gap) || ordinalIn(gap) !== null)
