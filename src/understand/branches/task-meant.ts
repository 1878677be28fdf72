import type { Chat } from '#core/records'
import { userZone } from '#core/zone'
import { thoseToldApart } from '#memory/told-apart'
import { isHour, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { textOf } from '#rules/text'
import { hourText, partsIn } from '#rules/time/calendar'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { isOnce } from '#rules/time/schedule'
import { spokenOf } from '#schedule/correct-last-reminder'
import { comesOn, dayOfList, spanOfList } from '#schedule/day-asked-for'
import { lastDayOf } from '#schedule/last-day-said'
import {
  cameLately,
  comingWithin,
  openTasks,
  type Task,
  taskOfCopy,
  tasksNamed,
  tasksNear,
  wholeOf,
} from '#schedule/tasks'
import { thisTime } from '#schedule/this-time'
import type { Wish } from '#understand/branches/one-time'
import { is, said } from '#wishes/said'

/** "Remind me again in ten minutes" has set another of the same name: the one that has come is no choice, and goes along with it. */
export function againAhead(found: Task[]): Task[] {
  const [one, ...others] = found.filter(({ nextTs }) => (nextTs ?? 0) > Date.now())
  const isOne =
    one && others.length === 0 && found.every(({ title, copy }) => title === one.title && isOnce(copy?.rule))
  return isOne && found.length > 1
    ? [{ ...one, others: [...(one.others ?? []), ...found.filter((task) => task !== one)] }]
    : found
}

/** "The last pill is on Friday", of one reminder at 8 and another at 20 that are called the same: that day ends both. */
function endingTogether([one, ...others]: readonly Task[], when: string): Task | null {
  const isAlike = ({ title, copy }: Task) => title === one!.title && !isOnce(copy?.rule)
  const isOfAll = one && others.length > 0 && [one, ...others].every(isAlike) && lastDayOf(when)
  return isOfAll && !wholeTime(when)?.said.clock
    ? { ...one, others: [...(one.others ?? []), ...others.flatMap(wholeOf)] }
    : null
}

/** "Cancel Friday's", "move Friday's to Saturday", of what comes on several days: those of the others stay. */
export function ofDaySaid(found: Task[], text: string, to = ''): Task[] {
  const all = found.flatMap(wholeOf)
  const isAlike = all.length > 1 && all.every(({ title, copy }) => title === all[0]!.title && isOnce(copy?.rule))
  if (!isAlike) return found
  // "Only till Friday" is said of all of them.
  if (lastDayOf(to)) return found
  // "No, at ten" names no day.
  const named = timesIn(text).filter((time) => !isHour(time))
  const days = named.map(({ start, end }) => spanOfList(text.slice(start, end)))
  const day = days.find((one) => one && one.from !== spanOfList(to)?.from)
  const [one, ...others] = day ? all.filter((task) => comingWithin([{ ...task, others: [] }], day).length > 0) : []
  return one && others.length + 1 < all.length ? [{ ...one, others }] : found
}

/** These may be said of what has just come, though nothing of it is still to come. */
const isOfThisTime = (wants: string = '') => ['done', 'skip', 'change'].includes(wants)

/** `near`: those to ask about where none is called like that. */
export async function tasksMeant(
  reference: string,
  { wants, when = '' }: Wish,
  chat?: Chat,
): Promise<{ named: Task[]; near: Task[] }> {
  // "It" may be one that was told a moment ago, which no list holds any more.
  const exact = taskOfCopy(reference)
  if (exact) return { named: [exact], near: [] }
  const { tasks } = await openTasks()
  const together = wants === 'change' ? endingTogether(tasksNamed(tasks, reference), when) : null
  if (together) return { named: [together], near: [] }
  // What is done may still come again.
  const cameIn = (days?: number) => cameLately(days).filter(({ copy }) => wants === 'change' || !copy?.done)
  const came = cameIn()
  const all = isOfThisTime(wants) ? tasksNamed([...tasks, ...came], reference) : []
  const [then, ...alike] = wants === 'skip' ? all.filter((task) => comesThen(task, when)) : []
  if (then && alike.length === 0) return { named: [then], near: [] }
  // Of two with one name, the one that was spoken of last; and only what has come can be done.
  const last = spokenOf(chat)?.localId
  const isOfOneName = all.every(({ title }) => title === all[0]!.title)
  const isLast = (task: Task) => wholeOf(task).some(({ copy }) => last && copy?.localId === last)
  const hasCome = (task: Task) => thisTime(task).isOpen === true
  const lastMeant = all.find((task) => isLast(task) && (isOfOneName || hasCome(task)))
  const meant =
    (lastMeant && wants === 'change' && ofDayThen(lastMeant, all, when)) ||
    (lastMeant ?? (wants === 'done' && all.find(hasCome)))
  if (meant) return { named: [meant], near: [] }
  // "I've paid the power bill", two days after that came, names it.
  const [found = []] = [tasks, came, cameIn(aWeek)]
    .map((those) => tasksNamed(those, reference))
    .filter(({ length }) => length > 0)
  const called = chat ? [...thoseToldApart(found, ({ title }) => title, reference, chat)] : found
  const day = called.length === 0 && namesDayAlone(reference) ? spanOfList(reference) : null
  const named = day ? tasks.filter((task) => comingWithin([task], day).length > 0) : called
  return { named, near: named.length > 0 ? [] : tasksNear(tasks, reference) }
}

const aWeek = 7

/**
 * "On Sunday at half past ten", right after the pill of today was taken, is said of that of Sunday, where each day has its own. Who stretches at half past
 * seven and at ten at night wants the first of them later by "tomorrow at ten".
 */
function ofDayThen(last: Task, all: readonly Task[], when: string): Task | undefined {
  const time = wholeTime(when)
  const day = time && !isHour(time) && (last.copy?.done || last.copy?.lastDoneAt) ? dayOfList(when) : null
  const { h = 0, mi = 0 } = time?.said.clock ?? {}
  const awayFrom = (at: number) => {
    const there = partsIn(at, userZone())
    return Math.abs(60 * (there.h - h) + there.mi - mi)
  }
  const times = all.flatMap((task) =>
    wholeOf(task).flatMap(({ copy }) => {
      const at = day && !copy?.done && comesOn(day, copy?.rule)
      return at ? { task, away: time?.said.clock ? awayFrom(at) : 0 } : []
    }),
  )
  return times.toSorted((one, other) => one.away - other.away)[0]?.task
}

/** "Tomorrow 1:00", of three that are called the same, and "tomorrow", where one alone comes then */
function comesThen(task: Task, when: string): boolean {
  const { clock } = wholeTime(when)?.said ?? {}
  const day = spanOfList(when)
  const isHour = (at: number) => !clock || hourText(partsIn(at, userZone())) === hourText(clock)
  const times = day ? wholeOf(task).flatMap(({ copy }) => comesOn(day, copy?.rule) ?? []) : []
  return times.some(isHour)
}

/**
 * A series and the time of it that was put off are one thing to the user. Who speaks of one time means that of the day that was
 * named, or else the next; all else is said of both.
 */
export function withPutOff(found: Task[], { wants, when = '', isOneTime }: Wish): Task[] {
  const time = wholeTime(when)
  const isEach = Boolean(time?.said.every || time?.said.everyMinutes)
  const ofPutOff = taskOfCopy(found[0]?.copy?.extra?.insteadOf ?? '')
  if (found.length === 1 && isEach && ofPutOff) return [ofPutOff]
  // Of two puffs a day, it may be that of the evening.
  const isOf = (series: Task, { copy }: Task) => wholeOf(series).some((one) => idHere(one) === copy?.extra?.insteadOf)
  const series = found.find((task) => found.some((one) => one.copy?.extra?.insteadOf && isOf(task, one)))
  const others = found.filter((task) => task !== series)
  if (!series || !others.every((one) => isOf(series, one))) return isOneTime ? thoseOfSeries(found) : found
  // "At seven from now on" and "every Tuesday at seven" name no one day.
  const isOfAll = isEach || (time !== null && isHour(time))
  const at = time && textOf([ruleArgumentsOf(time, Date.now(), userZone())?.at].flat()[0]).slice(0, 10)
  const day = isOfAll ? null : at ? dayOfList(at) : spanOfList(when)
  if (!isOfThisTime(wants) || (wants === 'change' && !day && !isOneTime))
    return [{ ...series, others: [...(series.others ?? []), ...(wants === 'change' ? [] : others)] }]
  const ofDay = day && found.find((task) => comingWithin([task], day).length > 0)
  const ahead = found.filter(({ nextTs }) => (nextTs ?? 0) > Date.now())
  return [ofDay || ahead.sort((one, other) => one.nextTs! - other.nextTs!)[0] || series]
}

/** Of one time alone speaks nobody who means what comes but once. */
function thoseOfSeries(found: Task[]): Task[] {
  const series = found.filter(({ copy }) => copy?.rule && !isOnce(copy.rule))
  return series.length > 0 ? series : found
}

const idHere = ({ copy }: Task) => copy?.localId

/** "All reminders on Monday", and not "the dentist on Monday", which may be none of them. */
export const namesDayAlone = (reference: string): boolean =>
  said(reference.replace(/['’]s(?!\p{L})/gu, '')).pieces.every((piece) =>
    is(piece, 'time', 'little', 'planned', 'remind', 'alarm', 'all', 'end'),
  )

export const withoutTimes = (name: string): string =>
  timesIn(name).reduceRight((left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`, name)
