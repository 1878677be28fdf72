import { calendars } from '#connectors/changes/there-to-change'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { momentOf, whenOf } from '#core/when'
import { userZone } from '#core/zone'
import { findMeant, isPlainlyMeant } from '#memory/find-record'
import { dueWithin } from '#memory/lists/to-dos'
import type { LifeQuestion } from '#memory/log/life-answers'
import { mayHoldOthers } from '#memory/of-others'
import { memorySays } from '#memory/says'
import { timesIn } from '#rules/asks/reminder-asks'
import { recordOf } from '#rules/record'
import { addDays, DAY_MS, dayOf, dayText, instantIn, partsIn } from '#rules/time/calendar'
import { isWithin } from '#rules/time/periods'
import { isOnce } from '#rules/time/schedule'
import { type DayOfList, daysOfList, spanOfList } from '#schedule/day-asked-for'
import { isLeft, isWork, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { scheduleSays } from '#schedule/says'
import { comingWithin, openTasks, ruleHere, type Task, tasksNamed, wholeOf } from '#schedule/tasks'
import { titled } from '#schedule/which-reminder'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { ended } from '#understand/branches/reminder'
import { namesDayAlone, withoutTimes } from '#understand/branches/task-meant'
import { daysTold } from '#understand/days-told'
import { understandSays } from '#understand/says'
import { isQuestion } from '#wishes/answers'
import { folded, said, says } from '#wishes/said'

export async function listReminders(
  { chat, said: text, text: message }: Asked,
  { when: question = '', task = '' },
): Promise<Dispatch> {
  const zone = userZone()
  const { tasks: all, hasAnswered } = await openTasks()
  // "When is the dentist again?" wants that one, whatever else comes on its day.
  const named = namesDayAlone(task) ? [] : tasksNamed(all, withoutTimes(task))
  const tasks = named.length > 0 ? named : all
  const span = named.length > 0 ? null : (spanOfList(question, true) ?? spanOfList(task, true))
  const days = span ? [span] : named.length > 0 ? [] : daysOfList(question)
  const tell = scheduleSays(text)
  if (days.length > 0) return listDays(chat, tasks, days, text, question)
  // "What time do I call Fay tomorrow?", of what comes every day: tomorrow's may have been skipped.
  const day = tasks.some(({ copy }) => isOnce(copy?.rule) === false) ? spanOfList(question) : null
  if (day && day.to - day.from < 2 * DAY_MS && day.to > Date.now()) {
    if (comingWithin(tasks, day).length > 0) return listDays(chat, tasks, [day], text, question)
    return say(chat, [tell('noneThen'), ...tasks.map((one) => `- ${one.title}${comesAt(one, text)}`)].join('\n'))
  }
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
  const [left, over] = [true, false].map((isOld) =>
    inOrder.filter(({ task, at }) => at <= now && isLeftOf(task) === isOld),
  ) as [typeof inOrder, typeof inOrder]
  const coming = inOrder.filter((one) => isToday(one) && one.at > now)
  const later = inOrder.filter((one) => !isToday(one))
  const parts = [
    ...section(tell('overdue'), over),
    ...section(tell('today'), coming),
    ...section(tell('later'), later),
    ...section(tell('left'), left),
  ]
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

function listDays(
  chat: Chat,
  tasks: readonly Task[],
  days: readonly DayOfList[],
  said: string,
  question: string,
): Dispatch | Promise<Dispatch> {
  const tell = scheduleSays(said)
  // Of a week, "on Monday at 9" alone would say that it comes on no other day.
  const isOneDay = days.every(({ from, to }) => to - from < 2 * DAY_MS)
  type Time = ReturnType<typeof comingWithin>[number]
  // "Every day at 20:00 until Friday" is kept as five times, and said once.
  const isRow = ({ whole }: Time, times: readonly Time[]) =>
    !isOneDay && times.filter((one) => one.whole === whole).length >= leastOfRow
  const timeOf = (one: Time, times: readonly Time[]) => {
    if (isRow(one, times)) return whenOf(one.whole, said)
    return isOneDay || !one.rule || isOnce(one.rule) ? momentOf(one.at, said) : whenOf([one.rule], said)
  }
  const isSaid = (one: Time, at: number, times: readonly Time[]) =>
    isRow(one, times) && times.findIndex(({ whole }) => whole === one.whole) < at
  const lines = days.flatMap((day) => [
    ...comingWithin(tasks, day).flatMap((one, at, times) =>
      isSaid(one, at, times) ? [] : `- ${timeOf(one, times)}: ${one.title}`,
    ),
    // "What do I have to do tomorrow?" asks for these as well.
    ...dueWithin(state.tracked104, day).map(({ title, type }) => `- ${tell('dueThatDay', { title, type })}`),
  ])
  // Whoever asks for a day, and not for reminders, may have told of it what no reminder says.
  const isOfReminders = says(question, 'remind', 'alarm') && !says(question, 'agenda')
  const told = isOfReminders ? [] : days.flatMap(toldOf).map((text) => `- ${text}`)
  // What came meanwhile, in a chat that nobody has opened since, is still to be done today.
  const now = Date.now()
  const isToday = isOneDay && days.some(({ from, to }) => from <= now && now < to)
  const isOver = (task: Task) => !isWork(task) && task.nextTs && task.nextTs <= now && !isLeftOf(task)
  const over = isToday ? tasks.filter(isOver) : []
  const due = over
    .toSorted((one, other) => one.nextTs! - other.nextTs!)
    .map(({ title, nextTs }) => `- ${momentOf(nextTs!, said)}: ${title}`)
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

const leastOfRow = 3

function toldOf({ from, to }: DayOfList): string[] {
  return daysTold().flatMap(({ text, day }) => {
    const start = instantIn({ ...dayOf(day)!, h: 0, mi: 0 }, userZone())
    return start >= from && start < to ? text : []
  })
}

const isLeftOf = ({ copy }: Task): boolean => copy !== undefined && isLeft(copy)

const noneOfDay =
  '[No reminder or task of the app is for that day. Answer from what the user has told you, here or before. If that says nothing of the day, say in one sentence that you know of nothing then.]'

export const movedTo = (task: Task, said: string) =>
  scheduleSays(said)('moved', { when: timesOf(task, said), text: ended(task.title) })

/** All that one thing comes at. */
export const timesOf = (task: Task, said: string) =>
  whenOf(
    wholeOf(task).map(({ copy }) => ruleHere(copy)),
    said,
  )

export function comesAt(task: Task, said: string): string {
  const { isPaused, nextTs } = task
  const comes = timesOf(task, said) || (nextTs ? momentOf(nextTs, said) : '')
  const when = isPaused ? scheduleSays(said)('paused') : comes
  return when && ` (${when})`
}

/** "Have I taken my pill today?", of what was never logged: its reminder was ticked off. Empty where none of that name was. */
export function tickedThen({ about, period }: Pick<LifeQuestion, 'about' | 'period'>, said: string): string {
  const ticked = schedulerMirrorRead20()
    .filter(({ lastDoneAt }) => lastDoneAt && isWithin(dayText(partsIn(lastDoneAt, userZone())), period))
    .map((one) => ({ ...titled(one), at: one.lastDoneAt! }))
    .toSorted((one, other) => other.at - one.at)
  const found = about ? findMeant(ticked, about) : []
  const [last] = found
  if (!last || !isPlainlyMeant(found, ticked, about)) return ''
  return scheduleSays(said)('ticked', { title: last.title, when: momentOf(last.at, said) })
}
