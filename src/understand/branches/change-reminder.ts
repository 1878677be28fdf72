import { userZone } from '#core/zone'
import { offerUndo } from '#kit/undo'
import { hourElsewhere, withoutPlace } from '#rules/asks/hour-elsewhere'
import { shiftOf, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { dayText, hourText, partsIn, weekdayOf } from '#rules/time/calendar'
import { isOnce, nextFire, type ScheduleRule, type StoredRule } from '#rules/time/schedule'
import { cameJustNow, justSet } from '#schedule/correct-last-reminder'
import { leaveWaiting } from '#schedule/due-banner'
import { aheadAsBefore } from '#schedule/hour-in-text'
import { lastDayOf } from '#schedule/last-day-said'
import { hourOf, isOver } from '#schedule/reminder-meant'
import { idOf } from '#schedule/reminders-here'
import { scheduleSays } from '#schedule/says'
import { changeTask, type Task, taskOfCopy, wholeOf } from '#schedule/tasks'
import type { ThisTime } from '#schedule/this-time'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { endOn, lastDayAtSameHours } from '#understand/branches/last-day'
import {
  changeSomeDays,
  changeTimes,
  comesAlike,
  comesTooOften,
  daysLeft,
  daysOfRun,
  hoursIn,
  isUnread,
  keepOnly,
  moveAll,
  type NewTime,
  notTwice,
  onlyOneLeft,
  staysAsItIs,
  timesMeant,
} from '#understand/branches/move-reminder'
import { newRule, startingAsSaid } from '#understand/branches/new-time'
import { type Act, moveOneTime, timeOfDay, timeOfDayNamed, timeToMove, type Wish } from '#understand/branches/one-time'
import { ended } from '#understand/branches/reminder'
import { timesOf } from '#understand/branches/reminders-told'
import { timeInPlainWords } from '#understand/time-in-plain-words'
import { saying } from '#wishes/patterns'

/** Its time stays as it is. */
export const reword: Act = async ({ chat, said }, task, { text = '' }) => {
  const tell = scheduleSays(said)
  const { copy, title } = task
  const rule = copy?.rule ?? null
  if (!copy || !(await changeTask(task, text, rule))) return say(chat, tell('away', { now: 'same', title }))
  const undo = async () => {
    const same = taskOfCopy(copy.localId)
    if (same) await changeTask(same, title, same.copy?.rule ?? null)
  }
  offerUndo(tell('notice.changed', { title }), undo, { back: tell('again', { title }), said, isPromised: true })
  const line = tell(task.kind === 'task' ? 'planned' : 'reminded', { when: timesOf(task, said), text: ended(text) })
  return say(chat, line, { reminderId: copy.localId })
}

/** "At the weekend at nine", of what comes each day, is for all that come. */
const weekendOf = saying('weekend')

export const change: Act = async (asked, task, given) => {
  const wish = { ...given, when: onDial(task, given.when ?? '') }
  return changeTo(asked, task, wish)
}

/** "Plutôt 9h", of what is still to come, is an hour of the day. "2h", once it has come, is how long to wait. */
function onDial({ copy }: Task, when: string): string {
  const hasCome = cameJustNow()?.localId === copy?.localId
  return when.replace(/^(\d{1,2})\s?h$/i, (span, hour) =>
    Number(hour) < 24 && (!hasCome || Number(hour) > 12) ? `${hour}:00` : span,
  )
}

const changeTo: Act = async (asked, task, wish) => {
  const { chat, said, text: message } = asked
  const { text = '', isOneTime } = wish
  const tell = scheduleSays(said)
  const days = isOneTime ? null : daysOfRun(wish.when ?? '', task)
  if (days) return changeTimes(asked, task, wish.when!, days)
  const last = isOneTime ? null : lastDayAtSameHours(task, wish.when ?? '')
  if (last) return endOn(asked, task, last)
  const isSeries = Boolean(task.copy?.rule) && !isOnce(task.copy?.rule)
  const given = isSeries
    ? withoutSameHour(task, (wish.when ?? '').replace(weekendOf, 'weekends'))
    : hourOfRun(task, wish.when ?? '')
  const read = (isUnread(task, given, said) && (await timeInPlainWords(asked, task, given))) || given
  const when = isOneTime ? read : ofEachMonth(asked, task, read)
  if (!when) return text ? reword(asked, task, { text }) : say(chat, tell('when'))
  const alone = isSeries ? comesOnlyThen(task, when, message, said) : null
  if (alone) return moveAll(asked, task, { text }, { meant: [task], rules: [alone], isPutOff: true })
  const several = hoursIn(when, task)
  if (several) return changeTimes(asked, task, when, several)
  const only = isOneTime ? undefined : onlyOneLeft(task, when, message)
  if (only) return keepOnly(asked, task, only)
  const there = hourElsewhere(when) ? await (await import('#tools/live/clock-there')).clockThere(when) : null
  if (there && !there.zone) return say(chat, tell('elsewhere', { place: there.place }))
  const to = { when: there ? withoutPlace(when, there) : when, zone: there?.zone }
  const once = timeToMove(task, to.when, isOneTime)
  if (once) return changeOnce(asked, task, text, once, to)
  return changeAll(asked, task, { ...wish, text, putOffBy: wish.putOffBy ?? shiftOf(when) ?? 0 }, to)
}

/** "Monday and Tuesday 18:00, Thursday to Sunday 20:00", of what comes at 20:00: a model tells all of it, and only the first two change. */
function withoutSameHour({ copy }: Task, when: string): string {
  const parts = when.split(/[,;]\s+/)
  const times = parts.map((part) => wholeTime(part)?.said)
  const { h, mi } = hourOf(copy?.rule ?? undefined)
  const [other, ...others] = parts.filter((_, at) => times[at]?.clock?.h !== h || times[at]?.clock?.mi !== mi)
  const isEach = parts.length > 1 && times.every((said) => said?.weekdays && said.clock)
  return isEach && other && others.length === 0 ? other : when
}

/** "No lessons over Christmas, back on 7 January, then on Thursdays": nothing comes until then. "It's off tomorrow" is said of that day alone. */
function restsTillThen(message: string): boolean {
  const rest = message.split(/[,;.!]\s+/).find((part) => rests.test(part))
  return rest !== undefined && timesIn(rest).every(({ said }) => said.date !== undefined)
}
const rests = saying('restsTillThen')

/** "Just this Monday, not every week", "no, just once": what was set as a series comes once. "At eleven, just once" moves one time of it. */
function comesOnlyThen(task: Task, when: string, message: string, said: string): ScheduleRule | null {
  const { every, everyMinutes } = wholeTime(when)?.said ?? {}
  if (!deniesSeries.test(message) || every || everyMinutes || task.others?.length) return null
  const rule = newRule({ ...task, copy: { ...task.copy!, rule: null } }, when, said)
  const isSame = typeof rule !== 'string' && isOnce(rule) && nextFire(rule, Date.now(), userZone()) === task.nextTs
  return isSame ? rule : null
}

const deniesSeries = saying('notEach')

/**
 * "Every day at 22:00", of what comes each day until Sunday: each of these days keeps its own reminder, and none comes beyond. So it is with "every Thursday
 * 11:00 until 20 January", of what comes on these Thursdays.
 */
function hourOfRun(task: Task, when: string): string {
  const last = lastDayOf(when)
  const { every, clock, moreClocks, weekdays } = wholeTime(last?.rest ?? when)?.said ?? {}
  const all = wholeOf(task)
  const days = all.map(({ nextTs }) => partsIn(nextTs ?? 0, userZone()))
  const isRun = all.length > 1 && all.every(({ copy }) => isOnce(copy?.rule))
  const isSameEnd = !last || days.map(dayText).toSorted().at(-1) === dayText(last.day)
  const isOfDays = every === 'day' || (every === 'week' && days.every((day) => weekdays?.includes(weekdayOf(day))))
  return isRun && isSameEnd && isOfDays && clock && !moreClocks ? hourText(clock) : when
}

/** "Make it the 3rd", right after "on the 1st of every month", is said of all that come. */
function ofEachMonth({ chat }: Asked, { copy }: Task, when: string): string {
  const { date, ...more } = wholeTime(when)?.said ?? {}
  const isOfMonth = copy?.rule?.monthly_day && justSet(chat)?.localId === copy.localId
  const isDayAlone = date?.d && date.d > 0 && !date.mo && Object.keys(more).length === 0
  return isOfMonth && isDayAlone ? `every month on the ${date.d}th` : when
}

async function changeOnce(asked: Asked, task: Task, text: string, once: ThisTime, to: NewTime): Promise<Dispatch> {
  const { chat, said } = asked
  // As if nothing came but this time.
  const alone = { ...once.one, nextTs: once.at, copy: { ...once.one.copy!, rule: null } }
  const rule = newRule(alone, to.when, said, to.zone, asked.text)
  if (typeof rule === 'string') return say(chat, rule)
  if (isOver(rule)) return say(chat, scheduleSays(said)('passed'))
  const ofNewDay = wholeTime(to.when)?.said.clock ? timeOfDay(task, once, rule) : once
  const meant = ofNewDay === once ? timeOfDayNamed(task, once, rule, asked.text) : ofNewDay
  // Who speaks of tomorrow's is through with today's.
  if (once.isOpen && meant !== once) leaveWaiting(idOf(once.one.copy!))
  const moved = await moveOneTime(asked, meant, rule)
  return text ? reword(asked, task, { text }) : moved
}

async function changeAll(asked: Asked, task: Task, wish: Wish, to: NewTime): Promise<Dispatch> {
  const { chat, said, text: message } = asked
  const meant = timesMeant(task, to.when)
  const rules: ScheduleRule[] = []
  for (const one of meant) {
    const rule = notTwice(one, startingAsSaid(newRule(one, to.when, said, to.zone, message), to.when, message))
    if (typeof rule === 'string') return say(chat, rule)
    rules.push(one.nextTs ? aheadAsBefore(rule, one.title, partsIn(one.nextTs, userZone()), message) : rule)
  }
  if (rules.some(isOver)) return say(chat, scheduleSays(said)('passed'), { reminderId: task.copy?.localId })
  const left = daysLeft(task, rules, to.when, message)
  if (left.length > 0) return changeSomeDays(asked, task, rules[0]!, left)
  const start: StoredRule = rules[0]!
  // "From Monday at eight": until then it comes as before.
  const isPutOff = restsTillThen(message) || comesAlike(meant[0]!.copy?.rule, start)
  if (!isPutOff && comesTooOften(meant[0]!, start.step)) return staysAsItIs(asked, task)
  return moveAll(asked, task, wish, { meant, rules, isPutOff })
}
