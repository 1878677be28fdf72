import { untilQuiet } from '#core/running'
import { notify20 } from '#kit/notices'
import { offerUndo } from '#kit/undo'
import { memorySays } from '#memory/says'
import { literal } from '#rules/language/literal'
import { inQuotes } from '#rules/language/quotation-marks'
import { extractUrls } from '#rules/pages/urls'
import { cut } from '#rules/text'
import { dayText } from '#rules/time/calendar'
import { isOnce } from '#rules/time/schedule'
import { backOn } from '#schedule/last-day-said'
import { isWork } from '#schedule/reminders-here'
import { schedulerRunNow20 } from '#schedule/run-now'
import { scheduleSays } from '#schedule/says'
import { dropTask, enableTask, openTasks, type Task, taskOfCopy, wayBack, wholeOf } from '#schedule/tasks'
import { systemOwned105 } from '#settings/status/tasks'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { withoutThoseBefore } from '#understand/branches/before-event'
import { change, reword } from '#understand/branches/change-reminder'
import { endThose, startSaid, timesBefore } from '#understand/branches/move-reminder'
import { type Act, comeBack, drop, finish, leaveThose, skip } from '#understand/branches/one-time'
import { comesAt, listReminders, movedTo } from '#understand/branches/reminders-told'
import { resumeAll } from '#understand/branches/resume-all'
import { againAhead, ofDaySaid, tasksMeant, withPutOff } from '#understand/branches/task-meant'
import { askWhatToWatch } from '#understand/branches/watch-news'
import { watchPage } from '#understand/branches/watch-page'
import { serviceWatched, watchService } from '#understand/branches/watch-service'
import { isSure, offer } from '#understand/branches/which-record'
import { remindersWithCode } from '#understand/codes-told'
import { clausesOf } from '#wishes/clauses'
import { saying } from '#wishes/patterns'
import { says } from '#wishes/said'

const mostOffered = 5
const theOther = saying('theOther')
const theReminders = saying('theReminders')
const theRoutines = saying('theRoutines')

/** What is said about tasks that are there, and new ones that aren't called reminders. */
export async function tendTasks(asked: Asked): Promise<Dispatch> {
  const { chat, understanding } = asked
  const tell = scheduleSays(asked.said)
  const order = understanding.reminderOrder
  if (order?.wants === 'list') return listReminders(asked, order)
  if (order?.wants === 'code') return showCodes(asked)
  if (order?.wants === 'clear') return clearAll(asked, order.task)
  if (order?.wants === 'pauseAll') return pauseAll(asked, order.task)
  if (order?.wants === 'resumeAll') return resumeAll(asked)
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
  const { named, near } = await tasksMeant(reference, order, chat)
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
  const { along = [], ...own } = order
  const first = await act(asked, order.isOneHour ? { ...task, others: [] } : task, own)
  for (const one of along)
    await tendTasks({ ...asked, understanding: { ...understanding, reminderOrder: { ...own, task: one } } })
  return first
}

/** The whole reminder, which also says what the code opens. */
async function showCodes({ chat, text, said }: Asked): Promise<Dispatch> {
  const those = remindersWithCode(text, chat)
  const lines = those.map((one) => {
    const task = taskOfCopy(one.localId)
    return `- ${one.text}${task ? comesAt(task, said) : ''}`
  })
  const about = those.length === 1 ? { reminderId: those[0]!.localId, isListed: true as const } : {}
  return say(chat, lines.join('\n'), about)
}

type Kind = 'reminder' | 'routine' | 'all'

/** "All my routines" leaves the reminders, and the other way round. "All scheduled tasks" are both, with watched pages. */
function kindSaid(order: string): Kind {
  const isOfReminders = theReminders.test(order) || says(order, 'alarm')
  if (theRoutines.test(order)) return isOfReminders ? 'all' : 'routine'
  return isOfReminders ? 'reminder' : 'all'
}

async function allOf(kind: Kind): Promise<Task[]> {
  const isMeant = (task: Task) => kind === 'all' || (kind === 'routine' ? task.kind === 'task' : !isWork(task))
  return (await openTasks()).tasks.filter((task) => isMeant(task) && !systemOwned105(task.copy ?? {}))
}

async function pauseAll(asked: Asked, order = ''): Promise<Dispatch> {
  const { chat, said } = asked
  const tell = scheduleSays(said)
  const going = (await allOf(kindSaid(order))).filter(({ isPaused }) => !isPaused)
  const [one, ...more] = going
  // It tells that there is none, or that all are paused.
  if (!one) return listReminders(asked, {})
  if (more.length === 0) return enable(asked, one, false)
  for (const task of going) {
    const changed = await enableTask(task, false)
    if (!changed.ok) return say(chat, tell('notChanged', { title: task.title, why: changed.error }))
  }
  const titles = going.map(({ title }) => inQuotes(cut(title, 60), tell.tongue)).join(', ')
  return say(chat, tell('haltedAll', { titles }))
}

async function clearAll({ chat, said }: Asked, order = ''): Promise<Dispatch> {
  const tell = scheduleSays(said)
  const what = kindSaid(order)
  const meant = await allOf(what)
  const [one, ...more] = meant
  if (!one) return say(chat, tell('noneOf', { what }))
  const titles = meant.slice(0, 5).map(({ title }) => inQuotes(cut(title, 60), tell.tongue))
  const all = { title: cut(one.title, 60), others: more.length, count: meant.length, what }
  const question = tell('removeAll', { ...all, titles: titles.join(', '), left: meant.length - titles.length })
  if (!(await isSure(chat, 'schedule-remove105', question, tell('yesRemoveAll'), memorySays(said)('keepIt'))))
    return say(chat, tell('kept'))
  const goBack = wayBack(meant)
  const left = (await Promise.all(meant.map(async (task) => ((await dropTask(task)) ? [] : [task.title])))).flat()
  if (left.length > 0)
    return say(chat, tell('away', { now: 'many', title: left.map((title) => inQuotes(title, tell.tongue)).join(', ') }))
  if (goBack) offerUndo(tell('notice.removed', all), goBack, { back: tell('againAll', all), said, isPromised: true })
  return say(chat, tell('removed', all))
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
  const line = found ? tell.retell('now', found) : running
  return say(chat, ok ? line : tell('notStarted', { why: error }), about)
}

const orders: Partial<Record<string, Act>> = {
  ...{ change, reword, done: finish, run },
  // "Skip it till Monday", of what comes but once, puts it off.
  skip(asked, task, wish) {
    const back = isOnce(task.copy?.rule) && wholeOf(task).length === 1 ? backOn(wish.when ?? '') : null
    return back ? change(asked, task, { ...wish, when: dayText(back.day) }) : skip(asked, task, wish)
  },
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
