import { calendars } from '#connectors/changes/there-to-change'
import { newId } from '#core/ids'
import type { Chat } from '#core/records'
import { untilQuiet } from '#core/running'
import { state } from '#core/state'
import { momentOf, whenOf } from '#core/when'
import { userZone } from '#core/zone'
import { notify20 } from '#kit/notices'
import { offerUndo } from '#kit/undo'
import { mayHoldOthers } from '#memory/of-others'
import { memorySays } from '#memory/says'
import { dueWithin } from '#memory/to-dos'
import { thoseToldApart } from '#memory/told-apart'
import { exceptedDays } from '#rules/asks/asked-hours'
import { hourElsewhere, withoutPlace } from '#rules/asks/hour-elsewhere'
import { beforeWhat, isHour, rhythmIn, shiftOf, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { literal } from '#rules/language/literal'
import { inQuotes } from '#rules/language/quotation-marks'
import { extractUrls } from '#rules/pages/urls'
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import {
  addDays,
  clockText,
  DAY_MS,
  dayOf,
  dayText,
  hourText,
  instantIn,
  partsIn,
  weekdayOf,
} from '#rules/time/calendar'
import { comingIn } from '#rules/time/periods'
import type { SpokenTime } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { isOnce, nextFire, ruleFromArgs, rulesFromArgs, type ScheduleRule, type StoredRule } from '#rules/time/schedule'
import { justSet, spokenOf } from '#schedule/correct-last-reminder'
import { type DayOfList, dayOfList, spanOfList } from '#schedule/day-asked-for'
import { withDayMoved } from '#schedule/day-in-text'
import { leaveWaiting } from '#schedule/due-banner'
import { aheadAsBefore, withHourMoved } from '#schedule/hour-in-text'
import { lastDayOf } from '#schedule/last-day-said'
import { isOver } from '#schedule/reminder-meant'
import { keepReminders } from '#schedule/reminders'
import { idOf, isWork, schedulerMirrorUpdate20 } from '#schedule/reminders-here'
import { schedulerRunNow20 } from '#schedule/run-now'
import { scheduleSays } from '#schedule/says'
import {
  cameLately,
  changeTask,
  comingWithin,
  dropTask,
  enableTask,
  moveTask,
  openTasks,
  ruleHere,
  setOf,
  type Task,
  taskOfCopy,
  tasksNamed,
  tasksNear,
  wayBack,
  wholeOf,
} from '#schedule/tasks'
import { type ThisTime, thisTime } from '#schedule/this-time'
import { systemOwned105 } from '#settings/status/tasks'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { moveAlong, thoseBefore, withoutThoseBefore } from '#understand/branches/before-event'
import { endOn, lastDayAtSameHours } from '#understand/branches/last-day'
import { newRule, startingAsSaid, staysSo } from '#understand/branches/new-time'
import {
  type Act,
  comeBack,
  daysOf,
  drop,
  finish,
  giveTimes,
  leaveThose,
  moveOneTime,
  skip,
  timeOfDay,
  timeOfDayNamed,
  timeToMove,
  type Wish,
} from '#understand/branches/one-time'
import { ended } from '#understand/branches/reminder'
import { resumeAll } from '#understand/branches/resume-all'
import { askWhatToWatch } from '#understand/branches/watch-news'
import { watchPage } from '#understand/branches/watch-page'
import { serviceWatched, watchService } from '#understand/branches/watch-service'
import { isSure, offer } from '#understand/branches/which-record'
import { daysTold } from '#understand/days-told'
import { withPlace } from '#understand/place-read'
import { understandSays } from '#understand/says'
import { timeInPlainWords } from '#understand/time-in-plain-words'
import { isQuestion, saysOnly } from '#wishes/answers'
import { isChore } from '#wishes/chores'
import { clausesOf } from '#wishes/clauses'
import { saying } from '#wishes/patterns'
import { folded, is, said, says } from '#wishes/said'

const mostOffered = 5
const theOther = saying('theOther')

/** What is said about tasks that are there, and new ones that aren't called reminders. */
export async function tendTasks(asked: Asked): Promise<Dispatch> {
  const { chat, understanding } = asked
  const tell = scheduleSays(asked.said)
  const order = understanding.reminderOrder
  if (order?.wants === 'list') return listReminders(asked, order)
  if (order?.wants === 'clear') return clearReminders(asked)
  if (understanding.watchOrder || understanding.schedule105) {
    const service = extractUrls(asked.text).length === 0 && serviceWatched(asked)
    return service ? watchService(asked, service) : ((await askWhatToWatch(asked)) ?? watchPage(asked))
  }
  const act = order && orders[order.wants]
  if (!act) return say(chat, tell('taskWays'))
  const { wants, task: reference = '' } = order
  /** Two may be called the same, so each is told with its time. */
  const offerAmong = (question: string, tasks: readonly Task[]) => {
    const ways = tasks.map((one) => {
      const label = `${one.title}${comesAt(one, asked.said)}`
      const reminderOrder = { ...order, task: one.copy?.localId ?? one.title }
      return { label, text: label, said: asked.said, order: { intent: 'schedule_action' as const, reminderOrder } }
    })
    return offer(chat, question, ways)
  }
  if (!reference) {
    // What is paused can't be paused, and nothing else be resumed.
    const isChoice = ({ isPaused }: Task) => (wants === 'resume' ? isPaused : wants !== 'pause' || !isPaused)
    const choices = (await openTasks()).tasks.filter(isChoice)
    if (wants === 'resume' && choices.length === 0) return say(chat, tell('nonePaused'))
    // It tells that there is none, or that all are paused.
    if (choices.length === 0) return listReminders(asked, {})
    // "Move the reminder", where there is one alone
    const [only, ...more] = choices
    const isPlain = more.length === 0 && says(asked.text, 'planned', 'remind') && !theOther.test(asked.text)
    return isPlain ? act(asked, only!, order) : offerAmong(tell('whichTask'), choices.slice(0, mostOffered))
  }
  if (wants === 'resume' && saysOnly(reference, 'all', 'planned', 'little')) return resumeAll(asked)
  const { named, near } = await find(reference, wants, chat, order.when)
  const ahead = againAhead(withPutOff(withoutThoseBefore(named), order))
  const found = ['remove', 'change'].includes(wants) ? ofDaySaid(ahead, asked.text, order.when) : ahead
  const isNew = ({ copy }: Task) => asked.generation?.remindersSet?.includes(copy?.localId ?? '') === true
  const [task, ...others] = wants === 'remove' ? found.filter((one) => !isNew(one)) : found
  // "Cancel the 8 o'clock one and make it half past": the new one stands in its place already.
  if (!task && found[0]) return say(chat, movedTo(found[0], asked.said), { reminderId: found[0].copy?.localId })
  if (!task && near.length === 0) return say(chat, tell('unknown', { name: reference }))
  if (!task || others.length > 0) {
    const several = (task ? [task, ...others] : near).slice(0, mostOffered)
    const titles = several.map(({ title }) => inQuotes(title, tell.tongue)).join(', ')
    const which = memorySays(asked.said)('which', { kind: 'task' })
    const question = task
      ? tell('several', { name: reference, titles })
      : `${tell('unknown', { name: reference })} ${which} ${titles}`
    return offerAmong(question, several)
  }
  return act(asked, order.isOneHour ? { ...task, others: [] } : task, order)
}

/** "Remind me again in ten minutes" has set another of the same name: the one that has come is no choice, and goes along with it. */
function againAhead(found: Task[]): Task[] {
  const [one, ...others] = found.filter(({ nextTs }) => (nextTs ?? 0) > Date.now())
  const isOne =
    one && others.length === 0 && found.every(({ title, copy }) => title === one.title && isOnce(copy?.rule))
  return isOne && found.length > 1
    ? [{ ...one, others: [...(one.others ?? []), ...found.filter((task) => task !== one)] }]
    : found
}

/** "Cancel Friday's", "move Friday's to Saturday", of what comes on several days: those of the others stay. */
function ofDaySaid(found: Task[], text: string, to = ''): Task[] {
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

const movedTo = (task: Task, said: string) =>
  scheduleSays(said)('moved', { when: timesOf(task, said), text: ended(task.title) })

/** All that one thing comes at. */
const timesOf = (task: Task, said: string) =>
  whenOf(
    wholeOf(task).map(({ copy }) => ruleHere(copy)),
    said,
  )

/** These may be said of what has just come, though nothing of it is still to come. */
const isOfThisTime = (wants: string = '') => ['done', 'skip', 'change'].includes(wants)

/** `near`: those to ask about where none is called like that. */
async function find(
  reference: string,
  wants: string = '',
  chat?: Chat,
  when: string = '',
): Promise<{ named: Task[]; near: Task[] }> {
  // "It" may be one that was told a moment ago, which no list holds any more.
  const exact = taskOfCopy(reference)
  if (exact) return { named: [exact], near: [] }
  const { tasks } = await openTasks()
  // What is done may still come again.
  const came = cameLately().filter(({ copy }) => wants === 'change' || !copy?.done)
  const all = isOfThisTime(wants) ? tasksNamed([...tasks, ...came], reference) : []
  const [atHour, ...alike] = wants === 'skip' ? all.filter((task) => comesThen(task, when)) : []
  if (atHour && alike.length === 0) return { named: [atHour], near: [] }
  // Of two with one name, the one that was spoken of last; and only what has come can be done.
  const last = spokenOf(chat)?.localId
  const isOfOneName = all.every(({ title }) => title === all[0]!.title)
  const isLast = (task: Task) => wholeOf(task).some(({ copy }) => last && copy?.localId === last)
  const hasCome = (task: Task) => thisTime(task).isOpen === true
  const lastMeant = all.find((task) => isLast(task) && (isOfOneName || hasCome(task)))
  const meant =
    (lastMeant && wants === 'change' && ofSetThen(lastMeant, all, when)) ||
    (lastMeant ?? (wants === 'done' && all.find(hasCome)))
  if (meant) return { named: [meant], near: [] }
  const open = tasksNamed(tasks, reference)
  const found = open.length > 0 ? open : tasksNamed(came, reference)
  const called = chat ? [...thoseToldApart(found, ({ title }) => title, reference, chat)] : found
  const day = called.length === 0 && namesDayAlone(reference) ? spanOfList(reference) : null
  const named = day ? tasks.filter((task) => comingWithin([task], day).length > 0) : called
  return { named, near: named.length > 0 ? [] : tasksNear(tasks, reference) }
}

/** "On Sunday at half past ten", right after the pill of today was taken, is said of that of Sunday, where each day has its own. */
function ofSetThen(last: Task, all: readonly Task[], when: string): Task | undefined {
  const time = wholeTime(when)
  const day = time && !isHour(time) ? dayOfList(when) : null
  const isOfSet = (task: Task) => setOf(last) !== '' && setOf(task) === setOf(last)
  return last.copy?.done && day
    ? all.find((task) => task !== last && isOfSet(task) && comingWithin([task], day).length > 0)
    : undefined
}

/** "Tomorrow 1:00", of three that are called the same */
function comesThen(task: Task, when: string): boolean {
  const { clock } = wholeTime(when)?.said ?? {}
  const day = clock ? spanOfList(when) : null
  return wholeOf(task).some(({ nextTs }) => {
    const isOfDay = day && nextTs && nextTs >= day.from && nextTs < day.to
    return isOfDay && hourText(partsIn(nextTs, userZone())) === hourText(clock!)
  })
}

/**
 * A series and the time of it that was put off are one thing to the user. Who speaks of one time means that of the day that was
 * named, or else the next; all else is said of both.
 */
function withPutOff(found: Task[], { wants, when = '', isOneTime }: Wish): Task[] {
  const time = wholeTime(when)
  const isEach = Boolean(time?.said.every || time?.said.everyMinutes)
  const ofPutOff = taskOfCopy(found[0]?.copy?.extra?.insteadOf ?? '')
  if (found.length === 1 && isEach && ofPutOff) return [ofPutOff]
  const series = found.find((task) => found.some((one) => one.copy?.extra?.insteadOf === idHere(task)))
  const others = found.filter((task) => task !== series)
  if (!series || others.some(({ copy }) => copy?.extra?.insteadOf !== idHere(series))) return found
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
const idHere = ({ copy }: Task) => copy?.localId

/** "All reminders on Monday", and not "the dentist on Monday", which may be none of them. */
const namesDayAlone = (reference: string): boolean =>
  said(reference.replace(/['’]s(?!\p{L})/gu, '')).pieces.every((piece) =>
    is(piece, 'time', 'little', 'planned', 'remind', 'alarm', 'all', 'end'),
  )

const withoutTimes = (name: string): string =>
  timesIn(name).reduceRight((left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`, name)

function comesAt(task: Task, said: string): string {
  const { isPaused, nextTs } = task
  const comes = timesOf(task, said) || (nextTs ? momentOf(nextTs, said) : '')
  const when = isPaused ? scheduleSays(said)('paused') : comes
  return when && ` (${when})`
}

async function listReminders(
  { chat, said: text, text: message }: Asked,
  { when: question = '', task = '' },
): Promise<Dispatch> {
  const zone = userZone()
  const { tasks: all, hasAnswered } = await openTasks()
  // "When is the dentist again?" wants that one, whatever else comes on its day.
  const named = namesDayAlone(task) ? [] : tasksNamed(all, withoutTimes(task))
  const tasks = named.length > 0 ? named : all
  const day = named.length > 0 ? null : (spanOfList(question, comingIn) ?? spanOfList(task, comingIn))
  const tell = scheduleSays(text)
  if (day) return listDay(chat, tasks, day, text, question)
  if (tasks.length === 0) return say(chat, tell(hasAnswered ? 'none' : 'noAnswer'))
  if (named.length === 0 && namesThing(task, message)) {
    // What a mail has had set may say anything to a model.
    const own = tasks.filter(({ title }) => !mayHoldOthers(title))
    const there = own.map((one) => `- ${one.title}${comesAt(one, text)}`).join('\n')
    return { handled: false, note: noneCalled(task, there), otherwise: tell('unknown', { name: task }) }
  }
  const tomorrow = instantIn({ ...addDays(partsIn(Date.now(), zone), 1), h: 0, mi: 0 }, zone)
  const times = tasks.map((task) => ({ task, at: task.nextTs ?? Number.POSITIVE_INFINITY }))
  const inOrder = times.sort((one, other) => one.at - other.at)
  const isToday = ({ at }: { at: number }) => at < tomorrow || at === Number.POSITIVE_INFINITY
  const section = (head: string, shown: typeof inOrder) => {
    const lines = shown.map(({ task, at }) => {
      const isReply = task.kind === 'publish' || recordOf(task.copy?.extra?.watch).reply !== undefined
      const kind = tell('kind', { kind: isReply ? 'reply' : task.kind })
      const isSeries = wholeOf(task).some(({ copy }) => copy?.rule && !isOnce(copy.rule))
      const comes = timesOf(task, text) || tell('noTime')
      const when = task.isPaused ? tell('paused') : Number.isFinite(at) && !isSeries ? momentOf(at, text) : comes
      return `- ${task.title} (${kind}, ${when})`
    })
    return lines.length > 0 ? [`${head}\n\n${lines.join('\n')}`] : []
  }
  // It waits in a chat that nobody has opened since.
  const now = Date.now()
  const over = inOrder.filter(({ at }) => at <= now)
  const coming = inOrder.filter((one) => isToday(one) && one.at > now)
  const later = inOrder.filter((one) => !isToday(one))
  const parts = [...section(tell('overdue'), over), ...section(tell('today'), coming), ...section(tell('later'), later)]
  const titles = named.map(({ title }) => title)
  if (isOfAnotherTime(message, titles) && !titles.some(mayHoldOthers))
    return { handled: false, note: ofWhatComes(parts.join('\n')), otherwise: parts.join('\n\n') }
  const [only, ...others] = tasks
  // "Pause it"
  const about = others.length === 0 ? only?.copy?.localId : undefined
  return say(chat, parts.join('\n\n'), about ? { reminderId: about, isListed: true } : {})
}

/**
 * "When is the exam?", of "Tomorrow at 9:30, the exam", which comes on the evening before: read on another day, that would be untrue. "Dentist at 9:15"
 * says the same whenever it is read.
 */
const isOfAnotherTime = (question: string, titles: readonly string[]): boolean =>
  isQuestion(question) &&
  !says(question, 'remind', 'alarm', 'planned', 'agenda') &&
  titles.some((title) => timesIn(title).some(({ said }) => said.plusDays !== undefined || said.fromNow !== undefined))

const ofWhatComes = (list: string) =>
  `[The app has these reminders of it:\n${list}\nThey come at the times in brackets, and what they tell of may be at another. Answer the question from that.]`

/** "When is the dentist?", of which there is no reminder: all others are no answer. "What's coming up" names nothing. */
const namesThing = (reference: string, message: string): boolean => {
  const names = folded(reference).match(/[\p{L}\p{N}]{4,}/gu) ?? []
  const isOfIt = (word: string) => names.some((name) => name.slice(0, 4) === folded(word).slice(0, 4))
  return said(message).pieces.some(({ marks, text }) => marks.size === 0 && isOfIt(text))
}

const noneCalled = (name: string, there: string) =>
  `[No reminder of the app is called “${name}”. There are:\n${there}\nIf one of them is meant by another name, answer from that, or from what the user has told you, here or before. Otherwise say in one sentence that nothing is planned for it.]`

function listDay(
  chat: Chat,
  tasks: readonly Task[],
  day: DayOfList,
  said: string,
  question: string,
): Dispatch | Promise<Dispatch> {
  const tell = scheduleSays(said)
  // Of a week, "on Monday at 9" alone would say that it comes on no other day.
  const isOneDay = day.to - day.from < 2 * DAY_MS
  const timeOf = ({ at, rule }: { at: number; rule: StoredRule | null }) =>
    isOneDay || !rule || isOnce(rule) ? momentOf(at, said) : whenOf([rule], said)
  const lines = [
    ...comingWithin(tasks, day).map((one) => `- ${timeOf(one)}: ${one.title}`),
    // "What do I have to do tomorrow?" asks for these as well.
    ...dueWithin(state.tracked104, day).map(({ title, type }) => `- ${tell('dueThatDay', { title, type })}`),
  ]
  // Whoever asks for a day, and not for reminders, may have told of it what no reminder says.
  const isOfReminders = says(question, 'remind', 'alarm') && !says(question, 'agenda')
  const told = isOfReminders ? [] : toldOf(day).map((text) => `- ${text}`)
  // What came meanwhile, in a chat that nobody has opened since, is still to be done today.
  const now = Date.now()
  const isToday = isOneDay && day.from <= now && now < day.to
  const over = isToday ? tasks.filter((task) => !isWork(task) && task.nextTs && task.nextTs <= now) : []
  const due = over.map(({ title, nextTs }) => `- ${momentOf(nextTs!, said)}: ${title}`)
  const waiting = due.length > 0 ? [tell('overdue'), ...due, ''] : []
  if (lines.length + told.length > 0) {
    const known = told.length > 0 ? ['', memorySays(said)('known'), ...told] : []
    const coming = lines.length > 0 ? lines : [tell('noneThen')]
    return say(chat, [...waiting, ...coming, ...known].join('\n'), { listsDay: true })
  }
  const none = [...waiting, tell('noneThen')].join('\n')
  if (isOfReminders || over.some(({ title }) => mayHoldOthers(title))) return say(chat, none)
  const unseen = calendars().length === 0 && understandSays(said)('across.nothingThere.plans')
  return {
    handled: false,
    note:
      due.length > 0 ? `[Came before, and still open. Name these first:\n${due.join('\n')}]\n${noneOfDay}` : noneOfDay,
    otherwise: [none, unseen].filter(Boolean).join(' '),
  }
}

function toldOf({ from, to }: DayOfList): string[] {
  return daysTold().flatMap(({ text, day }) => {
    const start = instantIn({ ...dayOf(day)!, h: 0, mi: 0 }, userZone())
    return start >= from && start < to ? text : []
  })
}

const noneOfDay =
  '[No reminder or task of the app is for that day. Answer from what the user has told you, here or before. If that says nothing of the day, say in one sentence that you know of nothing then.]'

/** Routines and watched pages are no reminders, and stay. */
async function clearReminders({ chat, said }: Asked): Promise<Dispatch> {
  const tell = scheduleSays(said)
  const isReminder = (task: Task) => !isWork(task) && !systemOwned105(task.copy ?? {})
  const reminders = (await openTasks()).tasks.filter(isReminder)
  const [one, ...more] = reminders
  if (!one) return say(chat, tell('none'))
  const titles = reminders.slice(0, 5).map(({ title }) => inQuotes(cut(title, 60), tell.tongue))
  const all = { title: cut(one.title, 60), others: more.length, count: reminders.length }
  const question = tell('removeAll', { ...all, titles: titles.join(', '), left: reminders.length - titles.length })
  if (!(await isSure(chat, 'schedule-remove105', question, tell('yesRemoveAll'), memorySays(said)('keepIt'))))
    return say(chat, tell('kept'))
  const goBack = wayBack(reminders)
  const left = (await Promise.all(reminders.map(async (task) => ((await dropTask(task)) ? [] : [task.title])))).flat()
  if (left.length > 0)
    return say(chat, tell('away', { now: 'many', title: left.map((title) => inQuotes(title, tell.tongue)).join(', ') }))
  if (goBack) offerUndo(tell('notice.removed', all), goBack, { back: tell('againAll', all), said, isPromised: true })
  return say(chat, tell('removed', all))
}

/** Its time stays as it is. */
const reword: Act = async ({ chat, said }, task, { text = '' }) => {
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

const change: Act = async (asked, task, wish) => {
  const { chat, said, text: message } = asked
  const { text = '', isOneTime } = wish
  const tell = scheduleSays(said)
  const last = isOneTime ? null : lastDayAtSameHours(task, wish.when ?? '')
  if (last) return endOn(asked, task, last)
  const isSeries = Boolean(task.copy?.rule) && !isOnce(task.copy?.rule)
  const given = isSeries ? (wish.when ?? '').replace(weekendOf, 'weekends') : hourOfRun(task, wish.when ?? '')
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
  const { every, clock, weekdays } = wholeTime(last?.rest ?? when)?.said ?? {}
  const all = wholeOf(task)
  const days = all.map(({ nextTs }) => partsIn(nextTs ?? 0, userZone()))
  const isRun = all.length > 1 && all.every(({ copy }) => isOnce(copy?.rule))
  const isSameEnd = !last || days.map(dayText).toSorted().at(-1) === dayText(last.day)
  const isOfDays = every === 'day' || (every === 'week' && days.every((day) => weekdays?.includes(weekdayOf(day))))
  return isRun && isSameEnd && isOfDays && clock ? hourText(clock) : when
}

/** "Make it the 3rd", right after "on the 1st of every month", is said of all that come. */
function ofEachMonth({ chat }: Asked, { copy }: Task, when: string): string {
  const { date, ...more } = wholeTime(when)?.said ?? {}
  const isOfMonth = copy?.rule?.monthly_day && justSet(chat)?.localId === copy.localId
  const isDayAlone = date?.d && date.d > 0 && !date.mo && Object.keys(more).length === 0
  return isOfMonth && isDayAlone ? `every month on the ${date.d}th` : when
}

const isUnread = (task: Task, when: string, said: string): boolean =>
  when !== '' &&
  !hoursIn(when, task) &&
  !hourElsewhere(when) &&
  newRule(task, when, said) === scheduleSays(said)('unclearTime', { said: when })

/** In its own words, and the zone that they name. */
interface NewTime {
  when: string
  zone: string | undefined
}

async function changeOnce(asked: Asked, task: Task, text: string, once: ThisTime, to: NewTime): Promise<Dispatch> {
  const { chat, said } = asked
  // As if nothing came but this time.
  const alone = { ...once.one, nextTs: once.at, copy: { ...once.one.copy!, rule: null } }
  const rule = newRule(alone, to.when, said, to.zone)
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
    const rule = notTwice(one, startingAsSaid(newRule(one, to.when, said, to.zone), to.when, message))
    if (typeof rule === 'string') return say(chat, rule)
    rules.push(one.nextTs ? aheadAsBefore(rule, one.title, partsIn(one.nextTs, userZone()), message) : rule)
  }
  if (rules.some(isOver)) return say(chat, scheduleSays(said)('passed'), { reminderId: task.copy?.localId })
  const left = daysLeft(task, rules, to.when, message)
  if (left.length > 0) return changeSomeDays(asked, task, rules[0]!, left)
  const start: StoredRule = rules[0]!
  // "From Monday at eight": until then it comes as before.
  const isPutOff = comesAlike(meant[0]!.copy?.rule, start)
  if (!isPutOff && comesTooOften(meant[0]!, start.step)) return staysAsItIs(asked, task)
  return moveAll(asked, task, wish, { meant, rules, isPutOff })
}

const behindPlace = (words: string, title: string, place = ''): string =>
  !place || title.includes(place) ? words : withPlace(words || title, place)

/** All of its times change, or none. */
async function moveAll(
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
  const words = behindPlace(text || wordsThen(meant, moved, message), title, wish.place)
  const isReworded = isMoved && words !== '' && words !== title && (await giveWords(moved, words))
  const now = isMoved && before.length > 0 ? taskOfCopy(moved[0] || '')?.nextTs : null
  const along = now ? await moveAlong(before, task, now) : null
  const goBack = async () => {
    await Promise.all([...added, ...until].map(dropTask))
    await giveTimes(former)
    await along?.goBack()
    if (isReworded) await giveWords(moved, title)
  }
  if (!isMoved) {
    await goBack()
    return say(chat, tell('away', { now: 'time', title }))
  }
  if (former.length + added.length > 0)
    offerUndo(tell('notice.moved', { title }), goBack, { back: tell('again', { title }), said, isPromised: true })
  // "In ten minutes", of one time in a week of them, says nothing of the others.
  const isOneOfRun = wish.isOneTime === true && those.every(({ copy }) => isOnce(copy?.rule))
  const others = isOneOfRun ? [] : [...those, ...until].flatMap((one) => (isMeant(one) ? [] : (one.copy?.rule ?? [])))
  const when = whenOf([...(along?.rules ?? []), ...rules, ...others], said)
  const called = isReworded ? words : title
  const isForApp = kind === 'task' || kind === 'watch'
  const line = isForApp ? tell('fromNowOn', { when, title: called }) : tell('moved', { when, text: ended(called) })
  const [id] = moved
  return say(chat, line, id ? { reminderId: id, ...(putOffBy && { putOffBy }) } : {})
}

/** The hour of an appointment may stand in the words, too. */
function wordsThen([task, ...others]: readonly Task[], [id]: readonly unknown[], message: string): string {
  const now = typeof id === 'string' ? taskOfCopy(id)?.nextTs : null
  const { nextTs: old, copy } = task ?? {}
  const zone = userZone()
  const { text = '' } = copy ?? {}
  // "An hour before is enough": the parents' evening is at half past six all the same.
  const isAhead = old && now && beforeWhat(message)?.minutes === (old - now) / 60_000
  // Of a call that is to be made, nothing is left for the old hour.
  if (isAhead && text && !isChore(said(text).pieces) && timesIn(text).every((time) => !time.said.clock))
    return `${text}, ${clockText(old, zone).slice(11)}`
  if (!old || !now || !text || others.length > 0) return ''
  return withDayMoved(withHourMoved(text, partsIn(old, zone), partsIn(now, zone), message), old, now, message)
}

/** "Taken", and then "from now on at nine": what was ticked today doesn't come once more today. */
function notTwice({ copy }: Task, rule: ScheduleRule | string): ScheduleRule | string {
  const today = dayText(partsIn(Date.now(), userZone()))
  const isTicked = copy?.lastDoneAt && dayText(partsIn(copy.lastDoneAt, userZone())) === today
  return isTicked && typeof rule !== 'string' && rule.kind === 'weekly'
    ? { ...rule, skips: [...(rule.skips ?? []), today] }
    : rule
}

/** "Every Monday at nine from January", where it comes then already: until January it doesn't come at all. */
const comesAlike = (old: StoredRule | null | undefined, now: StoredRule): boolean =>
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
function timesBefore(rule: StoredRule | null | undefined, step: StoredRule['step']): string[] {
  const start = step?.count === 1 ? dayOf(step.from) : null
  if (!rule || !start || isOnce(rule)) return []
  const [zone, end] = [userZone(), instantIn({ ...start, h: 0, mi: 0 }, userZone())]
  const at: string[] = []
  for (let next = nextFire(rule, Date.now(), zone); next && next < end; next = nextFire(rule, next, zone))
    if (at.push(clockText(next, zone)) > mostUntil) break
  return at
}

/** More often until that day than can be kept: then nothing is changed, instead of coming for a while and then no more. */
const comesTooOften = ({ copy }: Task, step: StoredRule['step']): boolean =>
  timesBefore(copy?.rule, step).length > mostUntil

const staysAsItIs = ({ chat, said }: Asked, task: Task): Promise<Dispatch> =>
  say(chat, scheduleSays(said)('staysSo', { when: timesOf(task, said) }), { reminderId: task.copy!.localId })

/** "From next week he needs no evening pill any more": whoever moves it to the morning may leave out from when. */
function startSaid(text: string): StoredRule['step'] {
  const words = text.split(/[\s,;.!?]+/).slice(0, mostWords)
  const spans = words.flatMap((_, at) => [2, 3, 4, 5, 6].map((count) => words.slice(at, at + count).join(' ')))
  const time = spans.map((span) => wholeTime(`every day ${span}`)).find((one) => one?.said.from)
  return time ? (ruleFromArgs(ruleArgumentsOf(time, Date.now(), userZone())) as StoredRule).step : undefined
}
const mostWords = 40

/** "The doctor has dropped the evening pill, only mornings now", of what comes at 8 and 20: to be moved to 8, it comes then already. */
function onlyOneLeft(task: Task, when: string, text: string): Task | undefined {
  const { clock, every } = wholeTime(when)?.said ?? {}
  if (!clock || wholeOf(task).length === 1 || !(every || onlyThen.test(text))) return undefined
  return wholeOf(task).find(({ copy }) => copy?.rule?.time === hourText(clock))
}

function keepOnly(asked: Asked, task: Task, only: Task): Promise<Dispatch> {
  const others = wholeOf(task).filter((one) => one !== only)
  return endThose(asked, task, others, only, startSaid(asked.text))
}

/** They don't come any more, or only until that day. What is `left` of the same thing comes as before. */
async function endThose(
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
function daysLeft(task: Task, [rule]: readonly ScheduleRule[], when: string, text: string): number[] {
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

async function changeSomeDays(
  { chat, said }: Asked,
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
  const [added] = await keepReminders([{ rule, text, kind, chatId, extra: { ...extra, set } }], serverKind)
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

/** False where the relay could not be told. */
async function giveWords(ids: readonly (string | null | false)[], text: string): Promise<boolean> {
  const those = ids.flatMap((id) => (id && taskOfCopy(id)) || [])
  return (await Promise.all(those.map((one) => changeTask(one, text, one.copy?.rule ?? null)))).every(Boolean)
}

/** "9 and 21", "every 8 hours from 14:00", and of what comes every 8 hours "the first one at 14:00". */
function hoursIn(when: string, { copy }: Task): SpokenTime | null {
  const time = wholeTime(when)
  const minutes = copy?.rule?.every_minutes
  const isHour = time?.said.clock !== undefined && Object.keys(time.said).length === 1
  const rhythm = minutes && isHour ? `every ${minutes / 60} hours from ${when}` : time ? '' : when
  return [time, rhythmIn(rhythm)?.time].find((one) => one?.said.moreClocks) ?? null
}

/** It comes as often as hours were named, and is the same otherwise. */
const changeTimes = async (
  { chat, said: spokenIn }: Asked,
  task: Task,
  when: string,
  spoken: SpokenTime,
): Promise<Dispatch> => {
  const tell = scheduleSays(spokenIn)
  const { copy, title } = task
  const { rule: old } = copy ?? {}
  if (old?.every_minutes && !spoken.said.every) return say(chat, staysSo(old, spokenIn))
  const isSameSeries = old && !isOnce(old) && !spoken.said.every
  const said = { ...spoken.said, ...(isSameSeries && { every: 'day' as const }) }
  const args = ruleArgumentsOf({ ...spoken, said }, Date.now(), userZone())
  const times = args && (isSameSeries ? { ...old, time: args.time } : args)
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
function timesMeant(task: Task, when: string): Task[] {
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

const run: Act = async ({ chat, said }, { id, kind, copy, title }) => {
  const tell = scheduleSays(said)
  const running = tell('running', { title: literal(title) })
  const about = copy ? { reminderId: copy.localId } : {}
  if (kind === 'task' && copy) {
    // Its turn begins when this one is over, or the two would stand in each other's way.
    void untilQuiet().then(async () => {
      const { ok, error } = await schedulerRunNow20(id)
      if (!ok) notify20('action', error)
    })
    return say(chat, running, about)
  }
  const { ok, error, found } = await schedulerRunNow20(id)
  return say(chat, ok ? (found ?? running) : tell('notStarted', { why: error }), about)
}

const orders: Partial<Record<string, Act>> = {
  ...{ change, reword, done: finish, run, skip },
  async remove(asked, task, wish) {
    if (systemOwned105(task.copy ?? {})) return say(asked.chat, scheduleSays(asked.said)('ofApp'))
    // "Delete it. From Saturday I go running" ends it now.
    const step = clausesOf(asked.text).length === 1 ? startSaid(asked.text) : undefined
    const isLater = wholeOf(task).some(({ copy }) => timesBefore(copy?.rule, step).length > 0)
    // "Cancel the evening one": what is said is when it still comes.
    const left = wish.isOneHour && task.copy ? taskOfCopy(task.copy.localId)?.others?.[0] : undefined
    // "Not Friday, the conductor is ill", of rehearsals on Thursday and Friday
    if (left && isOnce(task.copy?.rule)) return leaveThose(asked, task, [{ ...task, others: [] }])
    return isLater || left ? endThose(asked, task, wholeOf(task), left, step) : drop(asked, task, wish)
  },
  pause: (asked, task) => enable(asked, task, false),
  resume: (asked, task) => enable(asked, task, true),
}

async function enable(asked: Asked, task: Task, enabled: boolean): Promise<Dispatch> {
  const { chat, said } = asked
  const tell = scheduleSays(said)
  // "Turn it on again", of what was only left out for a day
  const isWaiting = !task.isPaused && wholeOf(task).some(({ copy }) => (copy?.rule?.skips?.length ?? 0) > 0)
  if (enabled && isWaiting) return comeBack(asked, task)
  const changed = await enableTask(task, enabled)
  if (!changed.ok) return say(chat, tell('notChanged', { title: task.title, why: changed.error }))
  const { localId, text = '' } = task.copy ?? {}
  const title = literal(task.title)
  // Somebody else's file may have brought it, with more in it than its name tells.
  const whole = enabled && task.copy && isWork(task.copy) && text ? `\n\n> ${literal(text)}` : ''
  return say(chat, tell(enabled ? 'resumed' : 'halted', { title }) + whole, localId ? { reminderId: localId } : {})
}
