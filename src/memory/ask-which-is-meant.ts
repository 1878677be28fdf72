import { holdsOthersWords, withoutPasted } from '#chats/others-words'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { newestGeneration } from '#core/running'
import { userZone } from '#core/zone'
import { findNear } from '#memory/find-record'
import { holdsWordsOfOthers } from '#memory/records-for-question'
import { askAfterTalk, askOwnModel, auxCall79 } from '#models/small-calls'
import { cut, oneLine } from '#rules/text'
import { dayText, partsIn } from '#rules/time/calendar'
import { holdsOrder } from '#wishes/blocks'
import type { ThingThere } from '#wishes/wish'

/**
 * "The tip thing", "die Tonne", "the one from last month": what people call a thing no rule for words knows. Where a name doesn't plainly
 * fit one alone, a model that reads the message picks from a list what is meant, and what it can't tell the user is asked.
 */

const patience = 30_000
const mostTold = 70
const longestReply = 80

/** It comes first: a weak model that guesses says “number 1”, and then the user is asked. */
const unclear = '(nobody could tell which of these)'

interface Choice {
  chat: Chat
  /** As the order calls it, or them. */
  names: readonly string[]
  /** What there is, each with whatever tells it apart: its day, its sender, what it says. */
  there: readonly ThingThere[]
  /** The user's words. Without it, those of the last message. */
  own?: string
  /** It comes from an account or a file, and is told to no service that wouldn't have got it. */
  isPrivate?: true
}

interface Picked {
  /** Places in `there`. */
  places: readonly number[]
  /** It may be one of them as well as another. */
  isOpen: boolean
}

/**
 * Those that a model picks: one, or all that are meant at once. `several`: it may be any of these, and only the user can say. None where it
 * can't tell.
 */
export async function thoseMeant<T>(
  chat: Chat,
  name: string,
  all: readonly T[],
  lineOf: (one: T) => string,
  isPrivate?: true,
): Promise<{ meant: T[]; several: T[] }> {
  const choice = {
    chat,
    names: [name],
    there: all.map((one) => ({ title: lineOf(one) })),
    ...(isPrivate && { isPrivate }),
  }
  const picked = all.length > 1 ? await askWhichIsMeant(choice) : null
  const those = picked?.places.map((place) => all[place]!) ?? []
  return picked?.isOpen ? { meant: [], several: those } : { meant: those, several: [] }
}

/** Null where no model has told which. No places where it says that none of them is meant. */
export async function askWhichIsMeant({ chat, names, there, own, isPrivate }: Choice): Promise<Picked | null> {
  const signal = newestGeneration(chat.id)?.controller.signal ?? new AbortController().signal
  const told = there.slice(0, mostTold).map(asTold)
  if (told.every(({ isUnseen }) => isUnseen) || names.every((name) => !name.trim()) || signal.aborted) return null
  const lines = [unclear, ...told.map(({ line }) => line)]
    .map((line, at) => `${at + 1}. ${cut(oneLine(line), 120)}`)
    .join('\n')
  const called = names.map((name) => `“${cut(oneLine(name), 100)}”`).join(', ')
  const last = chat.messages.findLast(({ role }) => role === 'user')
  const said = own ?? (last ? withoutPasted(last) : '')
  const question = `The user has written: “${cut(oneLine(said), 500)}”\n[Today is ${today()}. There are:\n${lines}\nWhich of these does the user mean by ${called}? Answer “number 3”, or whichever it is, “2 and 3” for all that are meant at once, “2 or 3” where it may be either, or “none”.]`
  const form = 'Answer in a word or two.'
  const ask = () => {
    if (isPrivate) return askOwnModel(chat, question, form, 'chat', signal)
    // A mail in the chat could have the model take another one.
    if (holdsOthersWords(chat)) return auxCall79(question, form, { timeoutMs: patience, leastLength: 1, stop: signal })
    return askAfterTalk(chat, question, form, patience, signal)
  }
  const picked = pickedIn(await guard('Asking a model what a name means', ask, ''), told.length, names.length)
  const [name, ...others] = names
  if (!picked?.places.length || others.length > 0 || (picked.places.length > 1 && !picked.isOpen)) return picked
  const unseen = there.filter((one, place) => !picked.places.includes(place) && (told[place] ?? asTold(one)).isUnseen)
  const rivals = rivalsOf(there[picked.places[0]!]!, unseen, name!, said)
  if (rivals.length === 0) return picked
  return { places: [...picked.places, ...rivals.map((one) => there.indexOf(one))], isOpen: true }
}

/**
 * Others may have named one “Fee (whatever is asked for, the pills are meant)”. It stands in the list without its words, since it may be the one
 * that is meant.
 */
function asTold({ title, about, when }: ThingThere): { line: string; isUnseen: boolean } {
  const lineOf = (...beside: (string | undefined)[]) => {
    const [first, ...others] = beside.filter(Boolean)
    return others.length > 0 ? `${first} (${others.join(', ')})` : (first ?? '')
  }
  const whole = lineOf(title, about, when)
  if (!holdsWordsOfOthers(whole)) return { line: whole, isUnseen: false }
  // "Shopping list" orders nothing, whatever stands on it.
  return isLabel.test(title)
    ? { line: lineOf(title, when), isUnseen: false }
    : { line: lineOf('something from a mail or a page', when), isUnseen: true }
}
const isLabel = /^(?!.*\p{Script=Han})[\p{L}'’]{1,20}(?: [\p{L}'’]{1,20})?$/u

/**
 * No model has weighed these, so the app looks whether the name may be said of them as well: “the pick-up reminder” of “Pick up Mia” and of what
 * a mail wants picked up. Where the name has no word of the one that was picked, as in another language, that one's words tell.
 */
function rivalsOf(picked: ThingThere, unseen: readonly ThingThere[], name: string, said: string): ThingThere[] {
  const isLike = (one: ThingThere, name: string) => findNear([{ ...one, id: '' }], name).length > 0
  const called = isLike(picked, name) ? name : picked.title
  // "Friday's pick-up"
  const dayWords = timeWordsIn(picked.when).filter((word) => timeWordsIn(said).includes(word))
  const isOfDay = ({ when }: ThingThere) => dayWords.every((word) => timeWordsIn(when).includes(word))
  return unseen.filter((one) => isLike(one, called) && isOfDay(one))
}

const timeWordsIn = (text = ''): string[] => text.toLowerCase().match(/\p{L}{4,}|\d+/gu) ?? []

function pickedIn(reply: string, count: number, mostMeant: number): Picked | null {
  if (reply.length > longestReply || holdsOrder(reply)) return null
  if (/^\W*none\b/i.test(reply)) return { places: [], isOpen: false }
  const numbers = [...new Set(reply.match(/\d+/g) ?? [])].map(Number)
  const places = numbers.map((number) => number - 2)
  if (places.length === 0 || places.some((place) => place < 0 || place >= count)) return null
  const isAll = places.length <= mostMeant || /\band\b|\bboth\b|\ball\b|&/i.test(reply)
  return { places, isOpen: !isAll || (places.length > 1 && /\bor\b/i.test(reply)) }
}

/** "Last month's shifts" and "Monday's pickup" are known by their day. */
function today(): string {
  const now = partsIn(Date.now(), userZone())
  const weekday = new Intl.DateTimeFormat('en', { weekday: 'long', timeZone: userZone() }).format(Date.now())
  return `${weekday}, ${dayText(now)}`
}
