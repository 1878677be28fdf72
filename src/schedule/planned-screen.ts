/*
 * Draws what is planned and carries out what is pressed there. The rows come from the reminders
 * kept on this device, while tasks without a copy here are fetched and held in `others`; `open`
 * names the one row that shows its details. A press finds its task by the id in the row, waits for
 * the change to be made, tells of a failure and has the screen drawn again. `openedPlanned` has to
 * run when the screen opens, since it fills `others`, and `closedPlanned` folds the open row.
 */
import { switchChat } from '#chats/chat'
import { late } from '#core/late'
import { repaint } from '#core/shows'
import { openChat, state } from '#core/state'
import { momentOf, whenOf } from '#core/when'
import { userZone } from '#core/zone'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { actionRow, type Options, rowWithButton, settingGroup, textRow } from '#kit/setting-rows'
import { offerUndo } from '#kit/undo'
import { emptyLine, recordButton, selectField, takeLine } from '#memory/record-list'
import { begunLarge, inQuotes, messageOf } from '#rules/text'
import { partsIn, twoDigits, weekdayOf } from '#rules/time/calendar'
import { isOnce, nextFire, ruleFromArgs, type StoredRule } from '#rules/time/schedule'
import { idOf, isLeft, isPaused, type Reminder, reminderNamed, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { schedulerRunNow20 } from '#schedule/run-now'
import {
  changeTask,
  dropTask,
  enableTask,
  openTasks,
  ruleHere,
  type Task,
  taskOfCopy,
  wayBack,
  wholeOf,
} from '#schedule/tasks'
import { permissionRows, permitTask } from '#settings/status/task-permission'
import { runsOf, runText, troubleOf } from '#settings/status/tasks'

/** Everything that is planned, with all that can be done about it. */

/** The one that stands open. */
let open = ''
/** Of paired devices: what this one has no copy of. */
let others: Task[] = []

/**
 * A kind that is not named in any group is shown under “Reminders”, so a new kind is never lost
 * from the screen.
 */
const groups: readonly [title: string, kinds: readonly string[]][] = [
  ['Routines', ['task', 'podcast117']],
  ['Watched pages', ['watch']],
  ['Posts', ['publish']],
]

export function drawPlanned(): Markup {
  const all = schedulerMirrorRead20()
  const isClosed = ({ done, delivered }: Reminder) => Boolean(done || delivered)
  // What has no next time, or was left, goes to the end. Two such give Infinity minus Infinity,
  // which is NaN; `sort` takes that as equal and keeps their order.
  const next = (one: Reminder) => (isLeft(one) ? Number.POSITIVE_INFINITY : (one.nextTs ?? Number.POSITIVE_INFINITY))
  const soonest = all.filter((one) => !isClosed(one)).sort((one, other) => next(one) - next(other))
  // A set is shown by its soonest time, so this has to come after the sorting. Of 8:00, 14:00 and
  // 20:00, at 14:30 only the one of 20:00 becomes a row.
  const waiting = soonest.filter((one) => timesOf(one, soonest)[0] === one)
  const named = groups.flatMap(([, kinds]) => kinds)
  const reminders = waiting.filter(({ kind = '' }) => !named.includes(kind))
  return html`<div id="remindersList20" class="record-part">
    ${all.length + others.length === 0 && emptyLine('No reminders yet.')}
    ${settingGroup('Reminders', reminders.map(row))}
    ${groups.map(([title, kinds]) =>
      settingGroup(title, waiting.filter(({ kind = '' }) => kinds.includes(kind)).map(row)),
    )}
    ${settingGroup('On your other devices', others.map(otherRow))}
    ${settingGroup('Over', all.filter(isClosed).reverse().map(row))}
  </div>`
}

/** One thing at several times is one row. */
function timesOf(reminder: Reminder, waiting: readonly Reminder[]): readonly Reminder[] {
  // Reminders that were set together share `extra.set`. One without it stands alone.
  const { set } = reminder.extra ?? {}
  return set ? waiting.filter(({ extra }) => extra?.set === set) : [reminder]
}

function row(reminder: Reminder): Markup {
  const { localId, text, name } = reminder
  const [title, source] = apartFromSource(text || name || 'a reminder')
  const about = [begunLarge(statusOf(reminder)), begunLarge(source)].filter(Boolean).join(' · ')
  const button = { label: 'Delete', about: title, press: 'deleteReminder', id: localId }
  const line = rowWithButton(actionRow({ title, about, press: 'openReminder', id: localId }), button)
  return html`<div data-key="reminder ${localId}">${line}${localId === open && drawOpen(reminder)}</div>`
}

/** “Wake up (read before: the mail of eve@zorg.example)”: whence it is stands below what is to be done, in smaller letters. */
function apartFromSource(text: string): [title: string, source: string] {
  // Brackets at the end count as a source only with a colon and a space, an @ or something like a
  // domain in them. “Call Ann (at work)” has none of these and stays whole. Where nothing matches,
  // the defaults give back the text as it was.
  const [, title = text, source = ''] = /^(.*\S) \(([^()\n]+)\)$/s.exec(text) ?? []
  return /: |@|\p{L}\.\p{L}{2}/u.test(source) ? [title, source] : [text, '']
}

/**
 * What is over is told first and alone, in the order done, missed, delivered. For the rest the
 * parts are joined, and those that are false or empty drop out.
 */
function statusOf(reminder: Reminder): string {
  const { done, delivered, deliveredAt, workerOk, nextTs, rule, kind, serverStatus147 } = reminder
  if (done) return 'Done'
  if (delivered && serverStatus147?.status === 'missed') return 'Missed'
  if (delivered) return `Delivered ${deliveredAt ? momentOf(deliveredAt) : ''}`.trim()
  const isSeries = rule && !isOnce(rule)
  // All times of the set are told in one line, as in “Every day at 8:00, 14:00 and 20:00”. Where
  // no task is found, the reminder's own rule has to do.
  const times = taskOfCopy(reminder.localId)
  const parts = [
    kind === 'commitment' && 'Commitment',
    whenOf(times ? wholeOf(times).map(({ copy }) => ruleHere(copy)) : rule),
    isPaused(reminder) ? 'paused' : isSeries && nextTs && `next ${momentOf(nextTs)}`,
    workerOk === false && 'saved on this device only',
  ]
  return parts.filter(Boolean).join(' — ')
}

function otherRow(task: Task): Markup {
  // The id here is that of the task, not a `localId`, as there is no copy on this device. So these
  // buttons have presses of their own.
  const { id, title, nextTs } = task
  const about = task.isPaused ? 'Paused' : nextTs ? begunLarge(momentOf(nextTs)) : ''
  const [label, press] = task.isPaused ? ['Resume', 'resumeOther'] : ['Pause', 'pauseOther']
  return html`<div data-key="other ${id}">
    ${rowWithButton(textRow({ title, about }), { label, about: title, press, id })}
    <div class="record-detail"><div class="setting-buttons">${recordButton('Delete', 'deleteOther', id)}</div></div>
  </div>`
}

const mostRuns = 3

function drawOpen(reminder: Reminder): Markup {
  const { localId: id, kind, chatId, done, delivered } = reminder
  const isOver = Boolean(done || delivered)
  const [label, press] = isPaused(reminder) ? ['Resume', 'resumeReminder'] : ['Pause', 'pauseReminder']
  const runs = runsOf(reminder).slice(0, mostRuns)
  const trouble = troubleOf(reminder)
  const { lastRun, lastResult } = reminder.serverStatus147 ?? {}
  // Holds the time of the last look only for a watched page whose look brought no result;
  // otherwise it is falsy and the line is left out.
  const lastLook = kind === 'watch' && !lastResult && lastRun
  // Only a task and a watched page get a button to run now. For other kinds the lookup gives
  // undefined, and no button is drawn.
  const runs147 = { task: 'Run now', watch: 'Look now' }[kind ?? '']
  return html`<div class="record-detail">
    ${trouble && html`<p class="setting-note">${trouble}</p>`}
    ${!isOver && drawTimes(reminder, taskOfCopy(id)?.others ?? [])}
    ${!isOver && kind === 'task' && settingGroup('What it may do', permissionRows(idOf(reminder)))}
    ${runs.length > 0 && html`<ul class="record-log">${runs.map((run) => html`<li data-key="${run.id}"><span dir="auto">${runText(run)}</span></li>`)}</ul>`}
    ${lastLook && html`<p class="setting-note">Looked ${momentOf(lastLook)}: nothing new</p>`}
    <div class="setting-buttons">
      ${!isOver && runs147 && recordButton(runs147, 'runReminder', id)}
      ${!isOver && recordButton(label, press, id)}
      ${chatId && state.chats[chatId] && recordButton('Open chat', 'openChat', id)}
    </div>
  </div>`
}

/** Below a week of pills, nobody would get to “Pause”. */
function drawTimes(first: Reminder, others: readonly Task[]): Markup {
  // A time without a copy on this device has nothing to fill a form with and is passed over.
  const forms = html`${others.map(({ copy }) => copy && drawForm(copy, true))}`
  // Up to three others stand open below the first, four forms in all. With 28 times, the first is
  // shown and “The other 27 times” are folded away.
  if (others.length <= mostInView) return html`${drawForm(first)}${forms}`
  return html`<p class="setting-note">Each of the ${others.length + 1} times is changed by itself here. To move them all, say so in the chat.</p>
    ${drawForm(first)}
    <details class="other-times"><summary class="button">The other ${others.length} times</summary>${forms}</details>`
}
const mostInView = 3

const everyDay = [1, 2, 3, 4, 5, 6, 7]
/** What each choice makes of a day and an hour. */
const repeats: readonly [id: string, name: string, make: (at: string, weekday: number) => object][] = [
  ['once', 'Once', (at) => ({ at })],
  ['day', 'Every day', (at) => ({ time: at.slice(11), days: everyDay })],
  ['weekday', 'Every weekday', (at) => ({ time: at.slice(11), days: everyDay.slice(0, 5) })],
  ['week', 'Every week', (at, weekday) => ({ time: at.slice(11), days: [weekday] })],
  ['month', 'Every month', (at) => ({ time: at.slice(11), monthly_day: Number(at.slice(8, 10)) })],
]
/**
 * The values are minutes, written as text because they are compared with what the select holds.
 */
const looks: Options = [
  ['15', 'Every 15 minutes'],
  ['30', 'Every 30 minutes'],
  ['60', 'Every hour'],
  ['360', 'Every 6 hours'],
  ['1440', 'Every day'],
]

/** Of several times only the first has the words, which are the same for all. */
function drawForm(reminder: Reminder, isOther = false): Markup {
  const { localId, text = '', rule, kind } = reminder
  const save = html`<button class="button">Save</button>${isOther && recordButton('Leave out', 'leaveOutTime', localId)}`
  const form = (fields: Markup) =>
    html`<form class="setting-form" data-key="change ${localId}" data-submit="changeReminder" data-id="${localId}">${fields}</form>`
  // What a post says was agreed to as it is.
  const words =
    !isOther &&
    kind !== 'publish' &&
    html`<input class="input" name="text" maxlength="500" value="${text}" aria-label="What it says" autocomplete="off" dir="auto" />`
  const minutes = rule?.every_minutes
  if (kind === 'watch' || minutes) {
    // An interval that is not among the choices, say 45 minutes, is put first as a choice of its
    // own. Otherwise the select could not show it, and saving new words would change the interval
    // too.
    const options = looks.some(([value]) => value === String(minutes))
      ? looks
      : [[String(minutes), whenOf(rule)] as const, ...looks]
    return form(
      html`${kind !== 'watch' && words}<div class="key-field planned-time">${selectField('minutes', 'How often', options, String(minutes))}${save}</div>`,
    )
  }
  // These rules hang on an event and have no hour, so the form asks for none. `ruleIn` then finds
  // no `when` field and leaves the rule as it is.
  const isEvent = rule?.kind === 'startup' || rule?.kind === 'idle'
  if (isEvent) return form(html`${words}<div class="key-field planned-time">${save}</div>`)
  const own = repeatOf(rule)
  // Such a rule gets a choice with an empty value, described in its own words. As long as that
  // stays chosen, `ruleIn` changes only the hour.
  const kept: Options = own ? [] : [['', whenOf(rule)]]
  const options = [...kept, ...repeats.map(([id, name]) => [id, name] as const)]
  return form(html`${words}
    <div class="key-field planned-time">
      ${selectField('repeat', 'How often', options, own)}
      <input class="input" type="datetime-local" name="when" value="${fieldTime(reminder)}" aria-label="When" />
      ${save}
    </div>`)
}

/** Empty for a rule that no choice stands for, such as Monday and Friday. */
function repeatOf(rule: StoredRule | null | undefined): string {
  if (!rule || isOnce(rule)) return 'once'
  // These have to be asked before the days: a rule with an end, for example, may name all seven
  // days, and “Every day” would lose that end on saving.
  if (rule.step || rule.place || rule.until) return ''
  if (rule.monthly_day) return 'month'
  // A rule without a list of days is taken to come on each of them.
  const days = Array.isArray(rule.days) ? rule.days : everyDay
  // Seven days are “day” and one is “week”. Five are “weekday” only if they are Monday to Friday;
  // Monday and Friday, as [1, 5], give the empty string.
  return { 7: 'day', 1: 'week' }[days.length] ?? (days.join() === '1,2,3,4,5' ? 'weekday' : '')
}

/**
 * Written as a `datetime-local` field wants it, such as 2026-07-03T09:30, and in the zone of the
 * user. A paused reminder has no `nextTs`, so its next time is worked out from the rule. The field
 * stays empty where there is none.
 */
function fieldTime({ nextTs, rule }: Reminder): string {
  const at = nextTs ?? nextFire(rule, Date.now(), userZone())
  if (!at) return ''
  const { y, mo, d, h, mi } = partsIn(at, userZone())
  return `${y}-${[mo, d].map(twoDigits).join('-')}T${[h, mi].map(twoDigits).join(':')}`
}

/** A sentence says what is missing. */
function ruleIn(form: HTMLElement, { rule = null }: Reminder): StoredRule | null | string {
  // A form holds either `minutes`, or `repeat` and `when`, or neither. The order of the checks
  // below follows from that, and the caller tells a refusal from a rule by its being a string.
  const [minutes, repeat, when] = ['minutes', 'repeat', 'when'].map((name) => takeLine(form, name))
  if (minutes) return { ...rule, every_minutes: Number(minutes) }
  if (!form.querySelector('[name=when]')) return rule
  if (!when) return 'Pick a date and time first.'
  // “2026-07-03T09:30” becomes “2026-07-03 09:30”, and seconds are cut off. The choices in
  // `repeats` count on these places: the day from 8 to 10, the hour from 11 on.
  const at = when.slice(0, 16).replace('T', ' ')
  const make = repeats.find(([id]) => id === repeat)?.[2]
  // The kept rule is still chosen, so the days stay and the picked date does not count. Monday and
  // Friday at 8:00, saved with 2026-06-12T09:30, become Monday and Friday at 9:30.
  if (!make) return { ...rule, time: at.slice(11) }
  const [y, mo, d] = at.split(/\D/).map(Number)
  try {
    const made = ruleFromArgs(make(at, weekdayOf({ y: y!, mo: mo!, d: d! })))
    // A single time that is over has no next one: 1 June, picked on 10 June, is refused here
    // before anything is sent.
    return nextFire(made, Date.now(), userZone()) ? made : 'Pick a time in the future.'
  } catch (error) {
    // What cannot be made into a rule throws, and its message is shown to the user.
    return messageOf(error)
  }
}

const away = 'The reminder service could not be reached, so nothing has changed.'

/**
 * Serves both own reminders and those of other devices. The others are fetched again even after a
 * failure or where no task was found, so that the row shows how things stand; that also draws the
 * screen anew.
 */
async function enable(task: Task | null | undefined, enabled: boolean): Promise<void> {
  if (task && !(await enableTask(task, enabled)).ok) notify20('fail', away)
  await findOthers()
}

const otherNamed = (id: string) => others.find((one) => one.id === id)

async function deleteReminder(id: string): Promise<void> {
  const task = taskOfCopy(id)
  if (!task?.copy) return
  // The way back has to be taken before the task is dropped, while its copies are still there to
  // be remembered.
  const goBack = wayBack([task])
  if (!(await dropTask(task))) {
    return void notify20(
      'fail',
      `The reminder service could not be reached, so ${inQuotes(task.title)} is still there.`,
    )
  }
  repaint()
  // Without a way back the task is deleted all the same, only no undo is offered.
  if (goBack)
    offerUndo(`${inQuotes(task.title)} is deleted`, goBack, { back: `${inQuotes(task.title)} is there again.` })
}

/** At each of its times. */
const permit = (operation: 'read' | 'write') => async (level: string) => {
  // The choice comes with a level and no id, so it is meant for the row that stands open. Each
  // copy has its permission under its own id, and all of them are set one after the other.
  const task = taskOfCopy(open)
  for (const { copy } of task ? wholeOf(task) : []) if (copy) await permitTask(idOf(copy), operation, level)
}

export const plannedChanges = { read: permit('read'), write: permit('write') }

/**
 * The rows, buttons and forms above name these as strings, as in `press: 'deleteReminder'`.
 * Whoever renames one has to rename it there too.
 */
export const plannedPresses = {
  openReminder(id: string) {
    // A second press on the same row folds it, and opening another folds the one before.
    open = open === id ? '' : id
  },
  deleteReminder,
  async changeReminder(id: string, form: HTMLElement) {
    const task = taskOfCopy(id)
    if (!task?.copy) return
    // An emptied field keeps the old words. So does a form without the field, as posts and the
    // further times of a set have.
    const text = takeLine(form) || task.copy.text || ''
    const rule = ruleIn(form, task.copy)
    // A string says why the form is refused. It has to be caught here, or it would be handed on as
    // a rule.
    if (typeof rule === 'string') return void notify20('action', rule)
    if (!(await changeTask(task, text, rule))) return void notify20('fail', away)
    notify20('done', 'Saved')
    repaint()
  },
  async runReminder(id: string) {
    const { ok, error, found } = await schedulerRunNow20(id)
    // Where the run brings back something to tell, that is shown in place of the general sentence.
    if (ok) notify20('done', found ?? 'It runs now. The answer comes in its chat.')
    else notify20('action', error)
    repaint()
  },
  /** One of several times. */
  async leaveOutTime(id: string) {
    const task = taskOfCopy(id)
    // With `others` emptied, the task stands for this one time. Handed over whole, it would take
    // the other times with it.
    if (task && !(await dropTask({ ...task, others: [] }))) notify20('fail', away)
    repaint()
  },
  pauseReminder: (id: string) => enable(taskOfCopy(id), false),
  resumeReminder: (id: string) => enable(taskOfCopy(id), true),
  pauseOther: (id: string) => enable(otherNamed(id), false),
  resumeOther: (id: string) => enable(otherNamed(id), true),
  // Nothing is kept for an undo here, as this device has no copy to put back.
  async deleteOther(id: string) {
    const task = otherNamed(id)
    if (task && !(await dropTask(task))) notify20('fail', away)
    await findOthers()
  },
  openChat(id: string) {
    const chatId = reminderNamed(id)?.chatId
    // The chat may have been deleted since the row was drawn.
    if (!chatId || !state.chats[chatId]) return void notify20('action', 'Its chat is no longer there.')
    // The settings are closed first, so that they do not cover the chat. Where nobody offers that
    // function, the call is left out.
    late.closeSettings76?.()
    switchChat(chatId)
  },
}

async function findOthers(): Promise<void> {
  // Tasks with a copy here are already drawn from the local list and would otherwise appear twice.
  others = (await openTasks()).tasks.filter(({ copy }) => !copy)
  repaint()
}

/** Another device may have told, added or deleted some of them. */
export function openedPlanned(): void {
  // Asked once right away, so that the list need not wait for the poll, and again after it. Where
  // `schedulerPoll20` is not offered, the chain ends at `?.` and the second time falls away.
  void findOthers()
  // Only then the server may know that a device has been paired.
  void late.schedulerPoll20?.(openChat()).then(findOthers)
}

export function closedPlanned(): void {
  // `others` is kept, so the next opening shows the last known list until a new one has come.
  open = ''
}
