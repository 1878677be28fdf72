import { newId } from '#core/ids'
import type { Chat } from '#core/records'
import { whenOf } from '#core/when'
import { userZone } from '#core/zone'
import { offerUndo } from '#kit/undo'
import { exceptedDays } from '#rules/asks/asked-hours'
import { hourElsewhere } from '#rules/asks/hour-elsewhere'
import { beforeWhat, isHour, rhythmIn, shiftOf, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { recordOf } from '#rules/record'
import { clockText, DAY_MS, dayOf, dayText, hourText, instantIn, partsIn } from '#rules/time/calendar'
import type { SpokenTime } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import {
  isOnce,
  lastFire,
  nextFire,
  ruleFromArgs,
  rulesFromArgs,
  type ScheduleRule,
  type StoredRule,
} from '#rules/time/schedule'
import { spanOfList } from '#schedule/day-asked-for'
import { withDayMoved } from '#schedule/day-in-text'
import { withHourMoved } from '#schedule/hour-in-text'
import { lastDayOf, untilLastDay } from '#schedule/last-day-said'
import { hourOf } from '#schedule/reminder-meant'
import { keepReminders } from '#schedule/reminders'
import { schedulerMirrorUpdate20 } from '#schedule/reminders-here'
import { scheduleSays } from '#schedule/says'
import { changeTask, comingWithin, dropTask, moveTask, type Task, taskOfCopy, wayBack, wholeOf } from '#schedule/tasks'
import { thisTime } from '#schedule/this-time'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { moveAlong, thoseBefore } from '#understand/branches/before-event'
import { newRule, staysSo } from '#understand/branches/new-time'
import { daysOf, giveTimes, type Wish } from '#understand/branches/one-time'
import { ended } from '#understand/branches/reminder'
import { movedTo, timesOf } from '#understand/branches/reminders-told'
import { withPlace } from '#understand/place-read'
import { isChore } from '#wishes/chores'
import { saying } from '#wishes/patterns'
import { said, says } from '#wishes/said'

export const isUnread = (task: Task, when: string, said: string): boolean =>
  when !== '' &&
  !hoursIn(when, task) &&
  !hourElsewhere(when) &&
  newRule(task, when, said) === scheduleSays(said)('unclearTime', { said: when })

/** In its own words, and the zone that they name. */
export interface NewTime {
  when: string
  zone: string | undefined
}

/** Whoever stands there already isn't named again. */
function behindPlace(words: string, former: string, place = ''): string {
  const writers = place.match(/[^\s,()]+@[^\s,()]+/g) ?? place.replace(/^[^:]+: /, '').split(', ')
  return writers.every((one) => former.includes(one)) ? words : withPlace(words || former, place)
}

/** All of its times change, or none. */
export async function moveAll(
  { chat, said, text: message }: Asked,
  task: Task,
  wish: Wish,
  { meant, rules, isPutOff }: { meant: readonly Task[]; rules: readonly ScheduleRule[]; isPutOff: boolean },
): Promise<Dispatch> {
  const { text, putOffBy } = wish
  const tell = scheduleSays(said)
  const { title, kind } = task
  const before = thoseBefore(task)
  // "Make the later one seven" leaves the other hours of the same thing.
  const those = wholeOf(taskOfCopy(task.copy?.localId ?? '') ?? task)
  const isMeant = ({ copy }: Task) => meant.some((one) => one.copy?.localId === copy?.localId)
  const moved = await Promise.all(meant.map((one, place) => moveTask(one, rules[place]!)))
  const isMoved = !moved.includes(false)
  const former = meant.flatMap(({ copy }, place) => (copy?.rule && moved[place] === copy.localId ? [copy] : []))
  // What had come already is set anew.
  const added = moved.flatMap((id, place) => (id && id !== meant[place]!.copy?.localId ? (taskOfCopy(id) ?? []) : []))
  const until = isMoved && !isPutOff ? await keepUntil(meant[0]!, rules[0]!, moved[0] || '') : []
  const words = behindPlace(text || wordsThen(meant, moved, message, chat), task.copy?.text ?? title, wish.place)
  const isReworded = isMoved && words !== '' && words !== title && (await giveWords(moved, words, text !== ''))
  const now = isMoved && before.length > 0 ? taskOfCopy(moved[0] || '')?.nextTs : null
  const along = now ? await moveAlong(before, task, now) : null
  const goBack = async () => {
    await Promise.all([...added, ...until].map(dropTask))
    await giveTimes(former)
    await along?.goBack()
    if (isReworded) await giveWords(moved, title, text !== '')
  }
  if (!isMoved) {
    await goBack()
    return say(chat, tell('away', { now: 'time', title }))
  }
  if (former.length + added.length > 0)
    offerUndo(tell('notice.moved', { title }), goBack, { back: tell('again', { title }), said, isPromised: true })
  // "In ten minutes", of one time in a week of them, says nothing of the others.
  const isOneOfRun = wish.isOneTime === true && those.every(({ copy }) => isOnce(copy?.rule))
  const others =
    isOneOfRun || (isReworded && text === '')
      ? []
      : [...those, ...until].flatMap((one) => (isMeant(one) ? [] : (one.copy?.rule ?? [])))
  const when = whenOf([...(along?.rules ?? []), ...rules, ...others], said)
  const called = isReworded ? words : title
  const isForApp = kind === 'task' || kind === 'watch'
  const line = isForApp ? tell('fromNowOn', { when, title: called }) : tell('moved', { when, text: ended(called) })
  const [id] = moved
  return say(chat, line, id ? { reminderId: id, ...(putOffBy && { putOffBy }) } : {})
}

/** The hour of an appointment may stand in the words, too. */
function wordsThen([task, ...others]: readonly Task[], [id]: readonly unknown[], message: string, chat: Chat): string {
  const now = typeof id === 'string' ? taskOfCopy(id)?.nextTs : null
  const { nextTs, copy } = task ?? {}
  const zone = userZone()
  // What has come already is put off with its words.
  const old = nextTs ?? (isOnce(copy?.rule) ? lastFire(copy?.rule, 0, Date.now(), zone) : null)
  const { text = '' } = copy ?? {}
  // "An hour before is enough": the parents' evening is at half past six all the same.
  const isSaidAhead = old && now && beforeWhat(message)?.minutes === (old - now) / 60_000
  // "Tell me at three": the plumber comes at half past all the same.
  const isEarlier =
    old && now && now < old && old - now < DAY_MS / 4 && says(message, 'remind') && !says(message, 'changed')
  // "She lands at 14:35, I'll pick her up": that hour is hers.
  const isOfGuest = isEarlier && comesAt(old, setBy(copy?.localId, chat))
  const isAhead = isSaidAhead || (isEarlier && comes.test(text))
  // Of a call that is to be made, nothing is left for the old hour.
  const isEvent = isOfGuest || (isAhead && !isChore(said(text).pieces))
  // “The costume has to be ready tomorrow” came on the eve, and its hour is none of the costume's.
  if (isEvent && text && timesIn(text).every((time) => !time.said.clock && !time.said.plusDays))
    return `${text}, ${clockText(old, zone).slice(11)}`
  const isSameRun = others.every(
    ({ nextTs }) => nextTs && old && clockText(nextTs, zone).slice(11) === clockText(old, zone).slice(11),
  )
  if (!old || !now || !text || !isSameRun) return ''
  return withDayMoved(withHourMoved(text, partsIn(old, zone), partsIn(now, zone), message), old, now, message)
}

const comes = saying('isToCome')

/** What the user had said when it was set. */
function setBy(id: string | undefined, { messages }: Chat): string {
  const answer = messages.findIndex(({ reminderId }) => id && reminderId === id)
  return messages.slice(0, Math.max(answer, 0)).findLast(({ role }) => role === 'user')?.content ?? ''
}

function comesAt(moment: number, text: string): boolean {
  const { h, mi } = partsIn(moment, userZone())
  const isThen = ({ said: { clock } }: SpokenTime) => clock?.mi === mi && (clock.h - h) % 12 === 0
  return text.split(/[,;!?]\s|(?<!\d)\.\s/u).some((part) => comes.test(part) && timesIn(part).some(isThen))
}

/** "Taken", and then "from now on at nine": what was ticked today doesn't come once more today. */
export function notTwice({ copy }: Task, rule: ScheduleRule | string): ScheduleRule | string {
  const today = dayText(partsIn(Date.now(), userZone()))
  const isTicked = copy?.lastDoneAt && dayText(partsIn(copy.lastDoneAt, userZone())) === today
  return isTicked && typeof rule !== 'string' && rule.kind === 'weekly'
    ? { ...rule, skips: [...(rule.skips ?? []), today] }
    : rule
}

/** "Every Monday at nine from January", where it comes then already: until January it doesn't come at all. */
export const comesAlike = (old: StoredRule | null | undefined, now: StoredRule): boolean =>
  ['kind', 'time', 'days', 'monthly_day'].every((name) => String(recordOf(old)[name]) === String(recordOf(now)[name]))

/** The times at which a series still comes before the day from which it has another hour. */
async function keepUntil({ copy }: Task, { step }: StoredRule, id: string): Promise<Task[]> {
  const at = timesBefore(copy?.rule, step)
  if (!copy || at.length === 0) return []
  const { text = '', kind = 'reminder', chatId = null, extra, serverKind } = copy
  const set = extra?.set || newId('set-')
  const both = { ...extra, set }
  const rulesThen = rulesFromArgs({ at })
  const saved = await keepReminders(
    rulesThen.map((rule) => ({ rule, text, kind, chatId, extra: both })),
    serverKind,
  )
  schedulerMirrorUpdate20(id, { extra: both })
  return saved.flatMap(({ localId }) => {
    const one = taskOfCopy(localId)
    return one ? { ...one, others: [] } : []
  })
}

const mostUntil = 30

/** One more than can be kept, where there are too many. */
export function timesBefore(rule: StoredRule | null | undefined, step: StoredRule['step']): string[] {
  const start = step?.count === 1 ? dayOf(step.from) : null
  if (!rule || !start || isOnce(rule)) return []
  const [zone, end] = [userZone(), instantIn({ ...start, h: 0, mi: 0 }, userZone())]
  const at: string[] = []
  for (let next = nextFire(rule, Date.now(), zone); next && next < end; next = nextFire(rule, next, zone))
    if (at.push(clockText(next, zone)) > mostUntil) break
  return at
}

/** More often until that day than can be kept: then nothing is changed, instead of coming for a while and then no more. */
export const comesTooOften = ({ copy }: Task, step: StoredRule['step']): boolean =>
  timesBefore(copy?.rule, step).length > mostUntil

export const staysAsItIs = ({ chat, said }: Asked, task: Task): Promise<Dispatch> =>
  say(chat, scheduleSays(said)('staysSo', { when: timesOf(task, said) }), { reminderId: task.copy!.localId })

/** "From next week he needs no evening pill any more": whoever moves it to the morning may leave out from when. */
export function startSaid(text: string): StoredRule['step'] {
  const words = text.split(/[\s,;.!?]+/).slice(0, mostWords)
  const spans = words.flatMap((_, at) => [2, 3, 4, 5, 6].map((count) => words.slice(at, at + count).join(' ')))
  const time = spans.map((span) => wholeTime(`every day ${span}`)).find((one) => one?.said.from)
  return time ? (ruleFromArgs(ruleArgumentsOf(time, Date.now(), userZone())) as StoredRule).step : undefined
}

const mostWords = 40

/** "The doctor has dropped the evening pill, only mornings now", of what comes at 8 and 20: to be moved to 8, it comes then already. */
export function onlyOneLeft(task: Task, when: string, text: string): Task | undefined {
  const { clock, every } = wholeTime(when)?.said ?? {}
  if (!clock || wholeOf(task).length === 1 || !(every || onlyThen.test(text))) return undefined
  return wholeOf(task).find(({ copy }) => copy?.rule?.time === hourText(clock))
}

export function keepOnly(asked: Asked, task: Task, only: Task): Promise<Dispatch> {
  const others = wholeOf(task).filter((one) => one !== only)
  return endThose(asked, task, others, only, startSaid(asked.text))
}

/** They don't come any more, or only until that day. What is `left` of the same thing comes as before. */
export async function endThose(
  asked: Asked,
  task: Task,
  those: readonly Task[],
  left: Task | undefined,
  step: StoredRule['step'],
): Promise<Dispatch> {
  const { chat, said } = asked
  const tell = scheduleSays(said)
  const { title } = task
  if (those.some((one) => comesTooOften(one, step))) return staysAsItIs(asked, task)
  const ended = those.map((one) => ({ ...one, others: [] }))
  const restore = wayBack(ended)
  const until: Task[] = []
  const goBack = async () => {
    await Promise.all(until.map(dropTask))
    await restore?.()
  }
  if ((await Promise.all(ended.map(dropTask))).includes(false)) {
    await goBack()
    return say(chat, tell('away', { now: 'time', title }))
  }
  for (const one of ended) until.push(...(await keepUntil(one, { step }, left?.copy?.localId ?? '')))
  offerUndo(tell('notice.moved', { title }), goBack, { back: tell('again', { title }), said, isPromised: true })
  const localId = (left ?? until[0])?.copy?.localId
  const now = localId && taskOfCopy(localId)
  return now ? say(chat, movedTo(now, said), { reminderId: localId }) : say(chat, tell('dropped', { text: title }))
}

/** "At the weekend not before ten": the days that keep their hour. "Only at the weekend, at ten" leaves none. */
export function daysLeft(task: Task, [rule]: readonly ScheduleRule[], when: string, text: string): number[] {
  const { kind, time } = task.copy?.rule ?? {}
  const days = daysOf(task.copy?.rule)
  const isSame =
    exceptedDays(when) !== null || kind !== 'weekly' || rule?.kind !== 'weekly' || rule.time === time || rule.step
  if (isSame || wholeOf(task).length > 1 || onlyThen.test(text)) return []
  const left = days.filter((day) => !rule.days.includes(day))
  return left.length + rule.days.length === days.length ? left : []
}

const onlyThen =
  /(?<!\p{L})(?:only|just|no longer|nur|solo|sólo|solamente|seulement|juste|uniquement|soltanto|só|apenas|somente)(?!\p{L})|只/iu

export async function changeSomeDays(
  { chat, said, text: message }: Asked,
  task: Task,
  rule: ScheduleRule,
  days: number[],
): Promise<Dispatch> {
  const tell = scheduleSays(said)
  const { title } = task
  const { localId, rule: old, text = title, kind = 'reminder', chatId = null, extra, serverKind } = task.copy!
  // Both are one thing from now on.
  const set = extra?.set || newId('set-')
  schedulerMirrorUpdate20(localId, { extra: { ...extra, set } })
  // "The fish comes at 9", and on Thursdays at 8
  const words = withHourMoved(text, hourOf(old ?? undefined), hourOf(rule as StoredRule), message) || text
  const [added] = await keepReminders([{ rule, text: words, kind, chatId, extra: { ...extra, set } }], serverKind)
  const remove = async () => {
    const one = taskOfCopy(added!.localId)
    if (one) await dropTask({ ...one, others: [] })
  }
  if (!added!.isKept) return say(chat, tell('noRoom'))
  if (!(await giveTimes([{ localId, rule: { ...old, days } }]))) {
    await remove()
    return say(chat, tell('away', { now: 'time', title }))
  }
  const undo = async () => {
    await remove()
    await giveTimes([{ localId, rule: old! }])
  }
  offerUndo(tell('notice.moved', { title }), undo, { back: tell('again', { title }), said, isPromised: true })
  return say(chat, movedTo(taskOfCopy(localId)!, said), { reminderId: localId })
}

/** False where the relay could not be told. "Shift at 6", on Monday and Tuesday, is "Shift at 8" on the day alone that was moved. */
async function giveWords(ids: readonly (string | null | false)[], text: string, isOfAll: boolean): Promise<boolean> {
  const found = ids.flatMap((id) => (id && taskOfCopy(id)) || [])
  const those = isOfAll ? found : found.map((one) => ({ ...one, others: [] }))
  return (await Promise.all(those.map((one) => changeTask(one, text, one.copy?.rule ?? null)))).every(Boolean)
}

/** "9 and 21", "every 8 hours from 14:00", and of what comes every 8 hours "the first one at 14:00". */
export function hoursIn(when: string, { copy }: Task): SpokenTime | null {
  const time = wholeTime(lastDayOf(when)?.rest ?? when)
  const minutes = copy?.rule?.every_minutes
  const isHour = time?.said.clock !== undefined && Object.keys(time.said).length === 1
  const rhythm = minutes && isHour ? `every ${minutes / 60} hours from ${when}` : time ? '' : when
  return [time, rhythmIn(rhythm)?.time].find((one) => one?.said.moreClocks) ?? null
}

/**
 * "Monday, Tuesday and Friday until the 18th", of three shifts that each come once: they are set anew, at the hour that they have. Null for anything else.
 */
export function daysOfRun(when: string, task: Task): SpokenTime | null {
  const all = wholeOf(task)
  const spoken = wholeTime(lastDayOf(when)?.rest ?? when)
  const isOfDays = spoken !== null && !spoken.said.every && (spoken.said.weekdays?.length ?? 0) > 1
  if (!isOfDays || all.length < 2 || !all.every(({ copy }) => isOnce(copy?.rule))) return null
  const { h, mi } = partsIn(task.nextTs ?? Date.now(), userZone())
  return { ...spoken, said: { clock: { h, mi, isExact: true }, ...spoken.said } }
}

/** Ten days of pills are ten, also at other hours. */
function withLastDay(when: string, task: Task): string {
  const all = wholeOf(task)
  const isRun = all.length > 1 && all.every(({ copy }) => isOnce(copy?.rule))
  const last = isRun ? Math.max(...all.map(({ nextTs }) => nextTs ?? 0)) : 0
  const end = task.copy?.rule?.until?.slice(0, 10) || (last > 0 && dayText(partsIn(last, userZone())))
  return end && !lastDayOf(when) ? `${when} until ${end}` : when
}

/** It comes as often as hours were named, and is the same otherwise. */
export const changeTimes = async (
  { chat, said: spokenIn }: Asked,
  meant: Task,
  when: string,
  spoken: SpokenTime,
): Promise<Dispatch> => {
  const tell = scheduleSays(spokenIn)
  // Of four days of pills, the one that has just come stands for those that are still to come.
  const task = taskOfCopy(meant.copy?.localId ?? '') ?? meant
  const { copy, title } = task
  const { rule: old } = copy ?? {}
  if (old?.every_minutes && !spoken.said.every) return say(chat, staysSo(old, spokenIn))
  const isSameSeries = old && !isOnce(old) && !spoken.said.every
  const said = { ...spoken.said, ...(isSameSeries && { every: 'day' as const }) }
  const args = ruleArgumentsOf({ ...spoken, said }, Date.now(), userZone())
  const given = args && (isSameSeries ? { ...old, time: args.time } : args)
  const times = given && (untilLastDay(given, args.at ? when : withLastDay(when, task), '', Date.now())?.times ?? given)
  if (!copy || !times) return say(chat, tell('unclearTime', { said: when }))
  const goBack = wayBack([task])
  const { text: words = title, kind = 'reminder', chatId = null, extra, serverKind } = copy
  const saved = await keepReminders(
    rulesFromArgs(times).map((rule) => ({ rule, text: words, kind, chatId, ...(extra && { extra }) })),
    serverKind,
  )
  const { localId } = saved[0]!
  if (!saved[0]!.isKept || !(await dropTask(task))) {
    const added = taskOfCopy(localId)
    if (added) await dropTask(added)
    return say(chat, tell('away', { now: 'time', title }))
  }
  const undo = async () => {
    const added = taskOfCopy(localId)
    if (added && (await dropTask(added))) await goBack?.()
  }
  offerUndo(tell('notice.moved', { title }), undo, { back: tell('again', { title }), said: spokenIn, isPromised: true })
  return say(chat, movedTo(taskOfCopy(localId)!, spokenIn), { reminderId: localId })
}

/** Of several times, a new hour is meant for the nearest; a new day, or "an hour later", for all. */
export function timesMeant(task: Task, when: string): Task[] {
  const time = wholeTime(when)
  const { clock, fromNow } = time?.said ?? {}
  const all = wholeOf(task)
  // "In ten minutes" is said of the pill that has just come, and not of that of the evening.
  if (fromNow && shiftOf(when) === null) return [thisTime(task).one]
  if (!clock) return all
  const apart = ({ nextTs }: Task) => {
    const { h, mi } = partsIn(nextTs ?? Date.now(), userZone())
    return Math.abs(h * 60 + mi - clock.h * 60 - clock.mi)
  }
  const nearest = all.filter((one) => apart(one) === Math.min(...all.map(apart)))
  const day = time && !isHour(time) ? spanOfList(when) : null
  if (!day) return nearest
  // "On Friday at ten" is one of them.
  const ofDay = nearest.filter((one) => comingWithin([{ ...one, others: [] }], day).length > 0)
  return [...ofDay, ...nearest].slice(0, 1)
}
