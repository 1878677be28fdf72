import { wordsOfUser } from '#chats/others-words'
import { ordinalIn } from '#rules/asks/follow-ups'
import { cameLately, justSet, spokenOf as reminderSpokenOf } from '#schedule/correct-last-reminder'
import { reminderNamed } from '#schedule/reminders-here'
import { nameOf, onlyOfDay, remindersCalled, waiting } from '#schedule/which-reminder'
import { isWordOf } from '#turn/orders/as-read'
import { asPointed, gaps, isPointing } from '#turn/others/anew/gaps'
import { answerRead } from '#turn/others/anew/read-here'
import type { Filler, Gap } from '#turn/others/anew/values/fill-text'
import {
  endsAsSaid,
  hasReadNew,
  isAnyIn,
  isMostSaid,
  isSteered,
  type Reading,
  tellingIn,
} from '#turn/others/of-own-words'
import { isQuestion, saysOnly } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { folded, says } from '#wishes/said'

/** Which thing "it" is, no stranger tells: the room takes what it has dealt with last, and asks for whatever else it lacks. */
export const nameThere: Filler = (gap) => (isSteered(gap.turn) ? withoutGaps(gap) || thingAskedOf(gap) : gap.first)
const withoutGaps: Filler = ({ value }) => value.replace(gaps, '').trim()

/** "Has my rent arrived?" – “Yes.” – "Tick that off": the user has named the task themselves, as they have asked. */
function thingAskedOf({ order, value, turn: { chat, message } }: Gap): string {
  const asked = wordsOfUser(chat.messages.filter((one) => one !== message)).at(-1) ?? ''
  const there = isPointing(value) && isQuestion(asked) ? [...new Set(order.wish.names?.())] : []
  // "Co jeszcze zostało?" asks of no “szczepienie”, though its first letters stand there.
  const heard = tellingIn(asked)
  const [only, ...others] = there.filter((name) => tellingIn(name).some((word) => heard.some(isWordOf(word))))
  return only && others.length === 0 ? only : ''
}

/**
 * "Mrs Pemberton just rang, can't do Tuesday": whoever has read all names the reminder, and the user has said a word of it. Where they have said none, and
 * no reminder was dealt with last, they are asked whether it is that one. So they are where they point to none: “moved to 7 January”, of the jab, right
 * after “ring them about the jab” has come.
 */
export function reminderMeant(gap: Gap): string {
  const { order, value, first, own, turn } = gap
  const other = otherOfTwo(value, turn.chat)
  if (other !== null) return other
  // "Delete the last one" is the last of those that were listed.
  const isHarmless = order.wish.isHarmless?.(order.found)
  const mayBeNamed = isHarmless || ordinalIn(asPointed(value)) === null
  const [only, ...others] = mayBeNamed ? remindersCalled(nameOf(first)) : []
  const { text = '' } = (others.length === 0 && reminderNamed(only?.id)) || {}
  const name = nameThere(gap)
  // “Les <it>” names none.
  if (name && !saysOnly(name, 'little', 'article', 'it')) return name
  if (isAnyIn(tellingIn(text), own) || endsAsSaid(text, own)) return text
  const told = oneTold(gap, text)
  if (told) return told
  const last = reminderSpokenOf(turn.chat)
  // "147 over 88, better": that is written down first, and then the app has dealt with something else last.
  if (last?.text && cameLately().length < 2 && folded(last.text) === folded(nameOf(first))) return last.text
  // "The tidying I'll do on Tuesday", of “Tidy the flat before they come”: it is called by that word, or not there at all, and never the last one instead.
  const named = text === '' ? tellingIn(first).filter((word) => isAnyIn([word], own)) : []
  if (named.some((word) => !isAnyIn([word], last?.text ?? ''))) {
    const [one, ...more] = remindersCalled(named.join(' '))
    return (more.length === 0 && reminderNamed(one?.id)?.text) || first
  }
  // "Paid it at lunch", of what is still to come and was just shown: with its name, it is done before its time. And "better at 10" or "stop it", right
  // after one was set, means no other.
  const isLast =
    last !== undefined &&
    last.text !== text &&
    (says(own, 'it', 'turn') || justSet(turn.chat)?.localId === last.localId)
  return (isPointing(value) && onlyOfDay(own)) || (isLast ? '' : text)
}

/** “The dentist is cancelled.” – "Delete the reminder for that": it is the one that the answer speaks of, and not the tax that a letter wants to be forgotten. */
function oneTold({ value, turn }: Gap, text: string): string {
  const isOfIt = (one: string) => isAnyIn(tellingIn(one), answerRead(turn.chat))
  if (!isPointing(value) || !isSteered(turn) || hasReadNew(turn) || isOfIt(text)) return ''
  const [only, ...others] = new Set(waiting().flatMap(({ text: one = '' }) => (isOfIt(one) ? one : [])))
  return only && others.length === 0 ? only : ''
}

/** "Delete the other one": of two, it is the one that wasn't spoken of last. Null where none is called so. */
function otherOfTwo(value: string, chat: Reading['chat']): string | null {
  const last = reminderSpokenOf(chat)
  if (!last || !theOther.test(asPointed(value))) return null
  const [only, ...others] = waiting().filter(({ localId }) => localId !== last.localId)
  return only && others.length === 0 ? (only.text ?? '') : ''
}
const theOther = saying('theOther')

/** "What’s new with the choir?", "Change that in my note": that is the one called “Choir”, since the user has said so. */
export function nameSaid(gap: Gap): string {
  const isSaid = isMostSaid(gap.first, wordsOfUser(gap.turn.chat.messages).join('\n'))
  return isSaid ? gap.first : nameThere(gap)
}
