import { latestAnswer } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { inFigures } from '#rules/records/spoken-numbers'
import { textOf } from '#rules/text'
import { asPointed, besideGaps, hasGap, isOpen, isPointing, openTo } from '#turn/others/anew/gaps'
import { heardIn } from '#turn/others/anew/read-here'
import { titleOf, valuesOf } from '#turn/others/anew/values/service-values'
import { daysIn, momentOf } from '#turn/others/anew/values/time-read'
import { areFiguresIn, foundIn, isAnyIn, isMostSaid, tellingIn } from '#turn/others/of-own-words'
import type { Written } from '#wishes/blocks'
import { says } from '#wishes/said'
import type { Found } from '#wishes/wish'

/**
 * Each order with that of the first ones from which its gaps are filled. "Both" may be several, so that one order becomes two, and none of the
 * first fills two others. Those that are `settled` are done as they stand: what says the same isn't done once more.
 */
export function withFirst(
  orders: readonly Written[],
  given: readonly Written[],
  chat: Chat,
  settled: readonly Written[] = [],
): { order: Written; first: Found }[] {
  const left = [...given, ...settled]
  // What leaves nothing open takes its own away, or the text of another would fill a gap.
  const firsts = new Map(orders.flatMap((one) => (isOpen(one) ? [] : [[one, [takeSame(left, one)]]])))
  // "Put the dates in, and remind me of the money on the 19th": the dates are what is left without the money.
  const open = orders.filter(isOpen).toSorted((one, other) => Number(isAllOpen(one)) - Number(isAllOpen(other)))
  for (const order of open) {
    const isAlone = open.filter((one) => one.wish === order.wish && isAllOpen(one)).length < 2
    firsts.set(order, firstFor(order, left, chat, isAlone))
  }
  const isDone = (first: Found) => settled.some(({ found }) => found === first)
  return orders.flatMap((order) =>
    firsts.get(order)!.flatMap((first) => (isDone(first) ? [] : { order, first: isOpen(order) ? first : {} })),
  )
}

const isAllOpen = (order: Written): boolean =>
  openTo(order).every((name) => !besideGaps(order.found[name] ?? '').trim())

function firstFor(order: Written, left: Written[], chat: Chat, isAlone: boolean): Found[] {
  const alike = left.filter((one) => isOfKind(one, order))
  // "The party and the deadline" are two reminders, of which none is both.
  const mayBeSeveral = isAlone || order.wish.name !== 'reminder'
  const meant = mayBeSeveral && severalOf[order.wish.name]?.(order, alike, chat)
  if (!meant) return [takeSame(left, order)]
  return meant.length > 0 ? take(left, meant) : [{}]
}

const isOfKind = (one: Written, other: Written) => one.wish === other.wish && one.found.op === other.found.op

function take(left: Written[], those: readonly Written[]): Found[] {
  for (const one of those) left.splice(left.indexOf(one), 1)
  return those.map(({ found }) => found)
}

/** The one that says most of the same. */
function takeSame(left: Written[], order: Written): Found {
  const { found } = order
  const wordsIn = (one: Found) => Object.values(one).join(' ')
  const alike = left.filter((one) => isOfKind(one, order))
  // "The money on the 19th": of several reminders, only one may be for that day.
  const ofDay = alike.filter((one) => isOnDay(one.found, found))
  const same = ofDay.length > 0 ? ofDay : alike
  // "Earned <it> at Doyle’s" shares more with “earned 360 at Doyle’s” than with the hours there, and “drei Stunden” its figure with “3 hours”.
  const own = inFigures(asPointed(wordsIn(found)))
  const figures = own.match(/\d+/g) ?? []
  const sharedWith = (one: Written) => {
    const text = wordsIn(one.found)
    return foundIn(tellingIn(own), text).length + Number(figures.length > 0 && areFiguresIn(own, text))
  }
  const [one] = same.toSorted((one, other) => sharedWith(other) - sharedWith(one))
  return (one && take(left, [one])[0]) ?? {}
}

function isOnDay(first: Found, { time = '' }: Found): boolean {
  const [day, there] = [hasGap(time) ? '' : time, first.time ?? ''].map((text) => momentOf(text).slice(0, 10))
  return day !== '' && day === there
}

/** Which of the first orders are meant, where the user may mean several at once. Null where it is one alone. */
const severalOf: Readonly<Record<string, (order: Written, alike: readonly Written[], chat: Chat) => Written[] | null>> =
  {
    // "Tell both that I come" answers each of whom the user has just read, and asks before.
    mail({ found }, alike, chat) {
      if (!says(asPointed(found.who ?? ''), 'several')) return null
      const { content = '' } = latestAnswer(chat) ?? {}
      const isRead = (who = '') => (who.includes('@') ? content.includes(who) : isAnyIn(tellingIn(who), content))
      return alike.filter((one) => isRead(one.found.who))
    },
    // "Log them", after an answer with both
    log({ found: { what = '' } }, alike, chat) {
      const heard = isPointing(what) ? alike.filter((one) => areFiguresIn(one.found.what ?? '', heardIn(chat))) : []
      return heard.length > 0 ? heard : null
    },
    // "Put the dates in", of a letter: each that the answer has told
    reminder(order, alike, chat) {
      const told = isAllOpen(order) ? spokenOf(alike, chat) : []
      return told.length > 0 ? told : null
    },
    // "Put both into my calendar": the user is asked about each event, so none that they mean is left out.
    service({ found }, alike, chat) {
      const name = titleOf(found)
      if (!/^create/i.test(found.op ?? '') || !hasGap(name)) return null
      const named = alike.filter((one) => isAnyIn(tellingIn(asPointed(name)), titleOf(one.found)))
      // "Add it", after an answer about her party: a mail may have had other events ordered with it.
      const spoken = spokenOf(alike, chat)
      const meant = spoken.length > 1 || !says(asPointed(name), 'several') ? spoken : []
      return [named, meant].find(({ length }) => length > 0) ?? [...alike]
    },
  }

/** By their names, or else by a day that was told of none of these: “Pay 500 euros”, on the day of the parents’ evening, stands there for nothing. */
function spokenOf(alike: readonly Written[], chat: Chat): Written[] {
  const daysOf = ({ found }: Written) => daysIn(textOf(valuesOf(found.values).start ?? found.time))
  const named = alike.filter(({ found }) => isMostSaid(titleOf(found) || (found.what ?? ''), heardIn(chat)))
  const taken = named.flatMap(daysOf)
  const left = daysIn(latestAnswer(chat)?.content ?? '').filter((day) => !taken.includes(day))
  return alike.filter((one) => named.includes(one) || daysOf(one).some((day) => left.includes(day)))
}
