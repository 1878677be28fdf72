import type { TrackedItem } from '#core/records'
import { tongueFor } from '#core/says'
import { state } from '#core/state'
import { save } from '#core/storage'
import { dayWordsOf, momentOf, whenOf } from '#core/when'
import { userZone } from '#core/zone'
import { offerUndo } from '#kit/undo'
import { completeTracked104, isOpen, reopenTracked104 } from '#memory/lists/to-dos'
import { isHour, shiftOf, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { dayText, hourText, instantIn, partsIn } from '#rules/time/calendar'
import { isSameOnDial, type SpokenTime } from '#rules/time/said-time'
import { isOnce, nextFire, type ScheduleRule, type StoredRule } from '#rules/time/schedule'
import { comesOn, type DayOfList, dayOfList, daysOfList, spanOfList } from '#schedule/day-asked-for'
import { leaveWaiting } from '#schedule/due-banner'
import { backOn } from '#schedule/last-day-said'
import { keepReminder } from '#schedule/reminders'
import { idOf, isPaused, type Reminder, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { scheduleSays } from '#schedule/says'
import {
  cameLately,
  dropTask,
  finishTask,
  moveTask,
  setOf,
  type Task,
  taskOfCopy,
  wayBack,
  wholeOf,
} from '#schedule/tasks'
import { isOfToday, type ThisTime, thisTime } from '#schedule/this-time'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { thoseBefore } from '#understand/branches/before-event'
import { ended } from '#understand/branches/reminder'
import type { Understanding } from '#wishes/intents'
import { folded } from '#wishes/said'

/** What is said of one time, before it or when it has come: "done", "not today", "again in ten minutes". The series goes on. */

export type Wish = Partial<NonNullable<Understanding['reminderOrder']>>
export type Act = (asked: Asked, task: Task, wish: Wish) => Promise<Dispatch>

const isSeries = ({ copy }: Task) => Boolean(copy?.rule) && !isOnce(copy?.rule)

export const drop: Act = async ({ chat, said }, task) => {
  const tell = scheduleSays(said)
  const { title } = task
  const before = thoseBefore(task)
  const goBack = wayBack([task, ...before])
  const isDropped = await dropTask(task)
  if (isDropped) await Promise.all(before.map(dropTask))
  if (isDropped && goBack)
    offerUndo(tell('notice.dropped', { title }), goBack, {
      back: tell('again', { title }),
      deletes: true,
      said,
      isPromised: true,
    })
  if (!isDropped) return say(chat, tell('away', { now: 'saved', title }))
  return say(chat, tell(before.length > 0 ? 'droppedWithThoseBefore' : 'dropped', { text: title }))
}

export const finish: Act = async (asked, task) => {
  const { chat, said } = asked
  const tell = scheduleSays(said)
  const { title, kind } = task
  const { one, at, isAhead, isOpen } = thisTime(task)
  const isLeftOut = isAhead && isSeries(one)
  const goBack = isLeftOut ? await leaveOut([one], [dayText(partsIn(at, userZone()))]) : wayBack([one])
  // Of several hours of a day that come but once, none has come yet. A week of pills goes on, also for who says once more that today's was taken.
  const toCome = isOpen || isSeries(one) || hasBegunToday(one) ? [] : thoseOn(task, nextDay(task))
  // What came yesterday, and still waits in another chat, is no time to come.
  const over = toCome.length > 0 ? toCome : [taskOfCopy(one.copy?.localId ?? '') ?? one]
  const finished = isLeftOut && !goBack ? [false] : await Promise.all(over.map(finishTask))
  if (finished.includes(false)) return say(chat, tell('away', { now: 'open', title }))
  if (one.copy) leaveWaiting(idOf(one.copy))
  const next = nextOf(task, said)
  const reopen = isSeries(one) || next ? null : closeTaskCalled(title)
  const undo = async () => {
    reopen?.()
    await goBack?.()
  }
  if (reopen || (goBack && (isLeftOut || !isSeries(one))))
    offerUndo(tell('notice.changed', { title }), undo, { back: tell('again', { title }), said, isPromised: true })
  return say(chat, next ? tell('nextTime', { title, when: next }) : tell('closed', { kind, title }), about(one))
}

const hasBegunToday = (task: Task): boolean =>
  setOf(task) !== '' &&
  cameLately().some((one) => setOf(one) === setOf(task) && isOfToday(one.copy?.deliveredAt ?? Number.NaN))

/** "Ring the bank" stands on the list of things to do as well, and whoever has rung it is through with both. Gives the way back. */
function closeTaskCalled(title: string): (() => void) | null {
  const isCalledSo = (item: TrackedItem) => isOpen(item) && folded(item.title) === folded(title)
  const same = state.tracked104.list.filter(isCalledSo)
  if (same.length === 0) return null
  for (const item of same) completeTracked104(item, '', Date.now())
  save()
  return () => {
    for (const item of same) reopenTracked104(item, Date.now())
    save()
  }
}

const about = ({ copy }: Task) => (copy ? { reminderId: copy.localId } : {})

/** When it comes next, as it is kept by now: at another of its hours, or each day where only this time was put off. */
function nextOf({ title, copy, nextTs }: Task, said: string): string {
  const isLeft = (one: Reminder) => one.text === title && !one.done && !one.delivered && !isPaused(one)
  const times = copy ? schedulerMirrorRead20().filter(isLeft) : [{ nextTs }]
  const next = Math.min(...times.flatMap(({ nextTs: at }) => (at && at > Date.now() ? at : [])))
  return Number.isFinite(next) ? momentOf(next, said) : ''
}

/** On the days that were named, or else the next time. What comes but once doesn't come at all then. */
export const skip: Act = async (asked, task, wish) => {
  const { chat, said } = asked
  const tell = scheduleSays(said)
  const { title, copy } = task
  const meant = thisTime(task)
  const when = wish.when || (isOfEarlierDay(meant) ? todayIn(asked.text) : '')
  const back = backOn(when)
  const one = back ? { from: back.from, to: instantIn({ ...back.day, h: 0, mi: 0 }, userZone()) } : spanOfList(when)
  // "Not on Tuesday and Thursday" says nothing of the Wednesday.
  const [first, ...more] = one ? [] : daysOfList(when)
  const apart = first && more.length > 0 ? [first, ...more] : []
  const named = one ?? (first ? { from: first.from, to: (more.at(-1) ?? first).to } : null)
  if (!isSeries(task)) {
    const span = named ?? nextDay(task)
    const isThen = ({ copy }: Task) => apart.length === 0 || apart.some((day) => comesOn(day, copy?.rule) !== null)
    const those = ofHourSaid(thoseOn(task, span).filter(isThen), span, when)
    // That of Wednesday, of a week of alarms: the others come all the same.
    const isAmong = schedulerMirrorRead20().some(
      (one) => one.text === title && one.localId !== copy?.localId && !one.done && !one.delivered,
    )
    if (!meant.isOpen && (named || those.length > 0))
      return isAmong || those.length < wholeOf(task).length ? leaveThose(asked, task, those) : drop(asked, task, {})
    // It has come, and comes no more: whoever wants it another day only has to say when.
    await finishTask(task)
    if (copy) leaveWaiting(idOf(copy))
    const next = nextOf(task, said)
    return say(chat, next ? tell('comesNext', { title, when: next }) : tell('notThen', { title }), { untimed: title })
  }
  if (!named && timesIn(when).length > 0) return say(chat, tell('unclearTime', { said: when }))
  const span = named ?? nextDay(task)
  const ofDay = wholeOf(task).filter((one) => comesOn(span, one.copy?.rule) !== null)
  const those = ofHourSaid(ofDay, span, when)
  // "Not today", when today's has come: the next one isn't meant.
  if (
    meant.isOpen &&
    (!when || isOfItsHour(when, meant.one) || (those.length === 0 && (back || isOfToday(span.to - 1))))
  ) {
    await finishTask(meant.one)
    if (meant.one.copy) leaveWaiting(idOf(meant.one.copy))
    return say(chat, tell('comesNext', { title, when: nextOf(task, said) }), about(meant.one))
  }
  if (back && meant.isOpen && meant.one.copy) leaveWaiting(idOf(meant.one.copy))
  if (those.length === 0) return say(chat, tell('noneThen'))
  const from = Math.min(...those.map((one) => comesOn(span, one.copy?.rule)!))
  const days = apart.map((day) => dayText(partsIn(day.from, userZone())))
  for (let at = span.from; at < span.to && apart.length === 0; at += 43_200_000)
    days.push(dayText(partsIn(at, userZone())))
  const each = [...new Set(days)].map((day) => dayOfList(day)!)
  const comes = each.filter((day) => those.some((one) => comesOn(day, one.copy?.rule)))
  const goBack = await leaveOut(those, days)
  if (!goBack) return say(chat, tell('away', { now: 'time', title }))
  offerUndo(tell('notice.changed', { title }), goBack, { back: tell('again', { title }), said, isPromised: true })
  const told = those.length < ofDay.length ? momentOf(from, said) : daysInWords(comes, said)
  return say(chat, tell('skipped', { when: told, title, next: nextOf(task, said) }), { ...about(task), isSkip: true })
}

/** "Not today", of what was due yesterday and is told only now, is said of the one that still comes today. */
const isOfEarlierDay = ({ isOpen, one }: ThisTime): boolean =>
  isOpen === true && Boolean(one.copy?.postedFiredAt20) && !isOfToday(one.copy!.postedFiredAt20!)

function todayIn(said: string): string {
  // "Tonight" is today, and "in the evening" any day's.
  const isToday = ({ said: { plusDays, part, weekdays, every, date, clock } }: SpokenTime) =>
    !clock && (plusDays === 0 || (part !== undefined && plusDays === undefined && !weekdays && !every && !date))
  return timesIn(said).some(isToday) ? 'today' : ''
}

/** Each of them, so that nobody wonders about the others. Of a month, the first and the last are enough. */
function daysInWords(days: readonly DayOfList[], said: string): string {
  const names = days.map(({ from }) => dayWordsOf(from, said))
  return names.length > 7 ? `${names[0]} – ${names.at(-1)}` : new Intl.ListFormat(tongueFor(said)).format(names)
}

/** "Not doing this one", said at three past one, for which a model writes "today 13:00": the one of six comes all the same. */
function isOfItsHour(when: string, { copy }: Task): boolean {
  const [{ clock, ...day } = {}] = timesIn(when).flatMap(({ said }) => (said.clock ? [said] : []))
  const { time } = copy?.rule ?? {}
  const isToday = !(day.every ?? day.weekdays ?? day.date) && (day.plusDays ?? 0) === 0
  return clock !== undefined && isToday && time === hourText(clock)
}

/** "Not on Thursday at three", of pills three times a day: the others are taken all the same. */
function ofHourSaid(those: readonly Task[], span: DayOfList, when: string): readonly Task[] {
  const [{ clock } = {}] = timesIn(when).flatMap(({ said }) => (said.clock ? [said] : []))
  const hourOf = (one: Task) => partsIn(comesOn(span, one.copy?.rule)!, userZone())
  const alike = clock ? those.filter((one) => isSameOnDial(clock, hourOf(one))) : []
  const exact = alike.filter((one) => hourOf(one).h === clock!.h)
  return exact.length > 0 ? exact : alike.length > 0 ? alike : those
}

/** Where nothing is still to come, it's today. */
function nextDay(task: Task): DayOfList {
  const next = Math.min(...wholeOf(task).map(({ nextTs }) => nextTs ?? Number.POSITIVE_INFINITY))
  return dayOfList(dayText(partsIn(Number.isFinite(next) ? next : Date.now(), userZone())))!
}

const thoseOn = (task: Task, day: DayOfList): Task[] =>
  wholeOf(task).filter(({ copy }) => comesOn(day, copy?.rule) !== null)

/** Of a week of pills, each of which comes but once, these don't come. */
export async function leaveThose({ chat, said }: Asked, task: Task, those: readonly Task[]): Promise<Dispatch> {
  const tell = scheduleSays(said)
  const { title } = task
  const [one, ...others] = those
  if (!one) return say(chat, tell('noneThen'))
  const goBack = wayBack([{ ...one, others }])
  const at = one.nextTs ?? Date.now()
  // "Not the one at 1 in the night" leaves those of that day.
  const isDayLeft = thoseOn(task, dayOfList(dayText(partsIn(at, userZone())))!).length > those.length
  const when = isDayLeft ? momentOf(at, said) : dayWordsOf(at, said)
  if (!(await dropTask({ ...one, others }))) return say(chat, tell('away', { now: 'time', title }))
  if (goBack)
    offerUndo(tell('notice.changed', { title }), goBack, { back: tell('again', { title }), said, isPromised: true })
  return say(chat, tell('skipped', { when, title, next: nextOf(task, said) }))
}

/** They don't come on these days. Gives the way back, and null when the relay could not be told. */
async function leaveOut(tasks: readonly Task[], days: readonly string[]): Promise<(() => Promise<unknown>) | null> {
  const former = tasks.flatMap(({ copy }) => copy ?? [])
  const today = dayText(partsIn(Date.now(), userZone()))
  const without = former.map(({ localId, rule }) => {
    const skips = new Set([...(rule?.skips ?? []), ...days])
    return { localId, rule: { ...rule, skips: Array.from(skips).filter((day) => day >= today) } }
  })
  const goBack = () => giveTimes(former)
  if (await giveTimes(without)) return goBack
  await goBack()
  return null
}

/** Each of these copies gets this rule. False when the relay could not be told. */
export async function giveTimes(times: readonly Pick<Reminder, 'localId' | 'rule'>[]): Promise<boolean> {
  const given = times.map(({ localId, rule }) => {
    const same = taskOfCopy(localId)
    return same && moveTask(same, rule as ScheduleRule)
  })
  return !(await Promise.all(given)).includes(false)
}

/**
 * Whether a new time is for one time of a series: "again in ten minutes", "this week on the 18th". "At nine" and "every Friday"
 * are for all that come.
 */
export function timeToMove(task: Task, when: string, isOneTime = false): ThisTime | null {
  const spoken = wholeTime(when)
  const shift = shiftOf(when)
  const isEach = spoken?.said.every || spoken?.said.everyMinutes
  if (!isSeries(task) || task.kind === 'watch' || isEach || !(spoken || shift)) return null
  const meant = thisTime(task)
  const one = meant.isOpen && !isOfNext(task, when) ? meant : nextTime(task)
  if (isOneTime || (shift && (meant.isOpen || Math.abs(shift) >= 1440))) return one
  const { clock, part, weekdays, isNext, ...more } = spoken?.said ?? {}
  const isOfDay = Object.keys(more).length > 0 || isNext
  const isOtherDay = weekdays && task.copy?.rule?.kind !== 'weekly'
  // "Saturday at ten" is one of its days, and the others stay as they are.
  const days = daysOf(task.copy?.rule)
  const isOneOfDays = clock && weekdays?.length === 1 && days.length > 1 && days.includes(weekdays[0]!)
  return isOfDay || isOtherDay || isOneOfDays || (meant.isOpen && (weekdays || (part !== undefined && !clock)))
    ? one
    : null
}

/** "The next visit is at half past four", said at six, of what came at four: nobody puts off today's by a day and half an hour. */
function isOfNext(task: Task, when: string): boolean {
  const time = wholeTime(when)
  const { clock } = time && isHour(time) ? time.said : {}
  const [now, next] = [Date.now(), nextTime(task).at].map((at) => partsIn(at, userZone()))
  const minutes = ({ h, mi }: { h: number; mi: number }) => 60 * h + mi
  return clock !== undefined && minutes(clock) < minutes(now!) && Math.abs(minutes(clock) - minutes(next!)) <= mostMoved
}
const mostMoved = 120

export const daysOf = (rule?: StoredRule | null): number[] => (Array.isArray(rule?.days) ? rule.days : [])

/**
 * "Tomorrow at ten": where it comes on that day as well, the time of that day is the one that moves, and not today's, though
 * nobody has ticked that. "Again at three" is said of what has come today.
 */
export function timeOfDay(task: Task, once: ThisTime, rule: ScheduleRule): ThisTime {
  const said = rule.kind === 'once' ? dayText(rule.at) : ''
  const moment = nextFire(rule, Date.now(), userZone()) ?? 0
  const isAgainToday = once.isOpen && said === dayText(partsIn(Date.now(), userZone())) && !isOfEarlier(once, moment)
  const day = said && !isAgainToday ? dayOfList(said) : null
  const times = wholeOf(task).flatMap((one) => {
    const at = day && comesOn(day, one.copy?.rule)
    return at ? { one, at, isAhead: true } : []
  })
  // Of several hours it is the nearest: "tomorrow at one" is said of noon.
  return times.toSorted((one, other) => Math.abs(one.at - moment) - Math.abs(other.at - moment))[0] ?? once
}

/**
 * "He can't tomorrow, Friday at the same time": that of tomorrow moves, and not the one that came yesterday and still waits. What is to come
 * again today is the one that has just come, whatever else is planned for tomorrow.
 */
export function timeOfDayNamed(task: Task, once: ThisTime, rule: ScheduleRule, message: string): ThisTime {
  if (isOfToday(nextFire(rule, Date.now(), userZone()) ?? 0)) return once
  const days = timesIn(message).flatMap((time) => {
    const day = isHour(time) ? null : dayOfList(message.slice(time.start, time.end))
    return day && comesOn(day, rule) === null ? day : []
  })
  const times = days.flatMap((day) =>
    wholeOf(task).flatMap((one) => {
      const at = comesOn(day, one.copy?.rule)
      return at === null ? [] : { one, at, isAhead: true }
    }),
  )
  return times[0] ?? once
}

/** The pill of last night, told this morning, is still to come today: "tonight at ten" is said of that. */
function isOfEarlier({ one: { copy }, at }: ThisTime, moment: number): boolean {
  const next = copy?.rule?.every_minutes ? null : comesOn(dayOfList(dayText(partsIn(moment, userZone())))!, copy?.rule)
  return next !== null && Math.abs(next - moment) < Math.abs(at - moment)
}

/** The soonest of its hours. */
function nextTime(task: Task): ThisTime {
  const times = wholeOf(task).map((one) => ({ one, at: one.nextTs ?? Date.now(), isAhead: true }))
  return times.reduce((first, one) => (one.at < first.at ? one : first))
}

/** It comes again on this day, or on all that were left out. */
export async function comeBack({ chat, said }: Asked, task: Task, day?: string): Promise<Dispatch> {
  const tell = scheduleSays(said)
  const { title } = task
  const former = wholeOf(task).flatMap(({ copy }) => (copy?.rule?.skips ? [copy] : []))
  const skipsOf = ({ rule }: Reminder) => (day ? rule!.skips!.filter((one) => one !== day) : [])
  const whole = former.map((copy) => ({ localId: copy.localId, rule: { ...copy.rule, skips: skipsOf(copy) } }))
  if (!(await giveTimes(whole))) {
    await giveTimes(former)
    return say(chat, tell('away', { now: 'time', title }))
  }
  offerUndo(tell('notice.changed', { title }), () => giveTimes(former), {
    back: tell('again', { title }),
    said,
    isPromised: true,
  })
  return say(chat, tell('comesNext', { title, when: nextOf(task, said) }), about(task))
}

/** Only this time comes then. One that has come already comes once more. */
export async function moveOneTime(asked: Asked, { one, at, isOpen }: ThisTime, rule: ScheduleRule): Promise<Dispatch> {
  const { chat, said } = asked
  const tell = scheduleSays(said)
  const { title } = one
  const { chatId = null, extra = {}, kind = 'reminder', rule: series } = one.copy!
  const zone = userZone()
  const moment = nextFire(rule, Date.now(), zone)!
  const isThere = nextFire(series, moment - 1, zone) === moment
  // "Not tomorrow", and then "do remind me": it comes as if nothing had been said, and no other day is left out for it.
  const day = dayText(partsIn(moment, zone))
  const isSkipped = series?.skips?.includes(day) === true
  if (isSkipped && nextFire({ ...series, skips: null }, moment - 1, zone) === moment) return comeBack(asked, one, day)
  const { set: _, ...own } = extra
  const isTask = kind === 'task'
  const saved =
    !isThere &&
    (await keepReminder(
      {
        ...{ text: title, kind: isTask ? kind : 'reminder', rule, chatId, isOrdered: true as const },
        extra: { ...own, insteadOf: one.copy!.localId },
      },
      isTask ? kind : 'say',
    ))
  const remove = async () => {
    const added = saved && !saved.isThere && taskOfCopy(saved.localId)
    if (added) await dropTask(added)
  }
  // What comes every two hours can't leave out one of them.
  const isLeftOut = !isOpen && !series?.every_minutes && !isSkipped
  const goBack = isLeftOut ? await leaveOut([one], [dayText(partsIn(at, zone))]) : async () => {}
  if (!goBack || (saved && !saved.isKept)) {
    await remove()
    return say(chat, goBack ? tell('noRoom') : tell('away', { now: 'time', title }))
  }
  // It waits in another chat, though the relay may know of the next time alone.
  const { nextTs: since } = taskOfCopy(one.copy!.localId) ?? one
  if (isOpen && since && since <= Date.now()) await finishTask(one)
  if (isOpen) leaveWaiting(idOf(one.copy!))
  const undo = async () => {
    await remove()
    await goBack()
  }
  offerUndo(tell('notice.moved', { title }), undo, { back: tell('again', { title }), said, isPromised: true })
  if (!saved) return say(chat, tell('comesNext', { title, when: nextOf(one, said) }), about(one))
  // Also at another of its hours: the pill of the morning.
  const hours = wholeOf(taskOfCopy(one.copy!.localId) ?? one)
  const next = Math.min(...hours.flatMap(({ nextTs: time }) => (time && time > Date.now() ? time : [])))
  const words = { when: whenOf(rule, said), text: ended(title), next: Number.isFinite(next) && momentOf(next, said) }
  return say(chat, tell('movedOnce', words), { reminderId: saved.localId })
}
