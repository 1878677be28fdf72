/*
 * Draws the scheduled tasks with their next runs, or the sheet of one task, and carries out what
 * is pressed there. Which of the two appears hangs on `open`, which holds an id and not a task, so
 * each drawing looks the task up anew in the mirror. Presses that concern the relay wait for its
 * answer first and change the mirror only when it agrees. Failures are told as notices and leave
 * the task as it stands.
 */
import { addToComposer } from '#chats/writing/composer'
import { late } from '#core/late'
import { state } from '#core/state'
import { save } from '#core/storage'
import { whenOf } from '#core/when'
import { confirmDlg132 } from '#kit/dialogs'
import { icon } from '#kit/icons'
import { html, type Markup } from '#kit/markup'
import { notify20 } from '#kit/notices'
import { settingGroup, textRow } from '#kit/setting-rows'
import { mayHoldOthers } from '#memory/of-others'
import { RELAY65 } from '#relay/deployment'
import { permFor105, setPerm105 } from '#rules/records/item-rules'
import type { ScheduledTask } from '#schedule/offers'
import {
  dropReminder,
  forgetReminder,
  idOf,
  isPaused,
  schedulerMirrorRead20,
  schedulerMirrorWrite20,
} from '#schedule/reminders-here'
import { closeSettings76 } from '#settings/open-and-close'
import { dateAndTime, emptyLine, entryButton, entryRow } from '#settings/status/entries'
import { permissionRows, permitTask } from '#settings/status/task-permission'
import { runsOf, runText, systemOwned105, titleOf, troubleOf } from '#settings/status/tasks'

/**
 * Applied after sorting, so what falls away is what runs latest. Watches are added afterwards and
 * don't count towards it.
 */
const mostTasks = 50
const mostRuns = 5
const none = 'Nothing scheduled — reminders and routines you set will show up here with their next run.'

/** The task whose sheet stands in place of the list. */
let open: string | null = null

const tasks = () => schedulerMirrorRead20()
/**
 * Should two entries share an id, the later one in the mirror is taken.
 */
const taskNamed = (id: string) => tasks().findLast((task) => idOf(task) === id)

export function drawUpcoming(): Markup {
  // An id whose task has gone still leads to a sheet, which says so, and not silently back to the
  // list.
  if (open !== null) return drawSheet(taskNamed(open))
  const watches = state.watches105.list.map(({ id, label, alertedAt }) =>
    entryRow({
      key: id,
      title: `Watch: ${label}`,
      lines: [alertedAt ? `Alerted ${dateAndTime(alertedAt)}` : 'Watching'],
    }),
  )
  const rows = [...upcoming().slice(0, mostTasks).map(taskRow), ...watches]
  return settingGroup('', rows) ?? emptyLine(none)
}

/** What comes next stands first. Of what is over, only what was missed is news. */
function upcoming(): ScheduledTask[] {
  // A time of null, undefined or 0 sorts to the end. The number is finite on purpose: two such
  // tasks differ by 0 and keep their order, where Infinity minus Infinity would be NaN.
  const next = ({ nextTs }: ScheduledTask) => nextTs || Number.MAX_SAFE_INTEGER
  // `filter` makes a new array, so the sorting in place doesn't reorder the mirror's own list.
  return tasks()
    .filter((task) => !(task.done || task.delivered) || troubleOf(task))
    .sort((one, other) => next(one) - next(other))
}

function taskRow(task: ScheduledTask): Markup {
  const next = task.nextTs ? dateAndTime(task.nextTs) : 'next run not set yet'
  // Takes the first run as the latest, so it counts on `runsOf` listing the newest first, as does
  // the cut to `mostRuns` in the sheet.
  const [latest] = runsOf(task)
  return entryRow({
    key: idOf(task),
    title: titleOf(task),
    lines: [
      troubleOf(task) || (isPaused(task) ? 'Paused' : next),
      latest ? `Last run: ${runText(latest)}` : 'No runs yet',
    ],
    press: 'openTask',
    id: idOf(task),
  })
}

function drawSheet(task: ScheduledTask | undefined): Markup {
  const back = html`<button type="button" id="taskDetailBack105" class="button quiet" data-press="closeTask">${icon('back')} Upcoming</button>`
  if (!task) return html`<div>${back}</div>${emptyLine('That task is no longer there.')}`
  const id = idOf(task)
  const { nextTs } = task
  const isBlocked = permFor105(state.perms105, id) === 'deny'
  // Either part may be missing; the filter drops it, so that no stray space or "false" ends up in
  // the note.
  const notes = [isBlocked && 'Blocked by a permission you set (Deny).', systemOwned105(task)].filter(Boolean).join(' ')
  const runs = runsOf(task).slice(0, mostRuns)
  return html`
    <div>${back}</div>
    ${settingGroup(
      titleOf(task),
      [
        textRow({ title: 'Rule', value: ruleText(task) }),
        textRow({ title: 'Next run', value: nextTs ? dateAndTime(nextTs) : 'not set yet' }),
        textRow({ title: 'Status', value: statusOf(task) }),
      ],
      notes,
    )}
    ${settingGroup('Permission', permissionRows(id))}
    <div class="setting-buttons">
      ${entryButton('Edit', 'editTask', id)}
      ${entryButton('Run now', 'runTask', id)}
      ${isPaused(task) && entryButton('Resume', 'resumeTask', id)}
      ${entryButton('Remove', 'removeTask', id)}
    </div>
    ${
      settingGroup(
        'Recent runs',
        runs.map((run) => textRow({ title: runText(run) })),
      ) ?? emptyLine('No runs yet.')
    }`
}

/**
 * Trouble is asked for first: a missed task may also be marked `done`, and would otherwise read as
 * finished. "Paused — the site was gone" becomes "paused — the site was gone" to match the other
 * words.
 */
function statusOf(task: ScheduledTask): string {
  const trouble = troubleOf(task)
  if (trouble) return trouble[0]!.toLowerCase() + trouble.slice(1)
  if (task.done) return 'done'
  if (task.delivered) return 'delivered'
  return isPaused(task) ? 'paused' : 'scheduled'
}

/**
 * Falls back from the time in words to the bare kind, and to "one-off" for a task without a rule.
 */
function ruleText({ rule }: ScheduledTask): string {
  return whenOf(rule) || rule?.kind || 'one-off'
}

export const taskPresses = {
  openTask: openTaskDetail105,
  closeTask,
  editTask(id: string) {
    const task = taskNamed(id)
    if (!task) return
    closeSettings76()
    // A few words name one thing, and in a whole sentence a stranger may order another.
    const whose = mayHoldOthers(`Reminder ${titleOf(task)}`) ? { pasted: [titleOf(task)] } : 'typed'
    // The last argument parts this from a text already in the field: "Hello" is followed by a
    // blank line and then the request.
    addToComposer(`Change my scheduled task "${titleOf(task)}" — `, whose, '\n\n')
  },
  async runTask(id: string) {
    // With no function set on `late` the answer is undefined, which `tellFailure` treats like a
    // refusal.
    const run = await late.schedulerRunNow20?.(id)
    if (!tellFailure(run) && run?.found) notify20('done', run.found)
  },
  async resumeTask(id: string) {
    if (tellFailure(await late.schedulerPatch20?.(id, { enabled: true }))) return
    // Clearing the status takes away both the trouble and the pause; the other tasks are passed on
    // unchanged.
    const resumed = tasks().map((task) => (idOf(task) === id ? { ...task, serverStatus147: null } : task))
    schedulerMirrorWrite20(resumed)
    // Only a denial is turned into "allow". Any other level is the user's choice and stays.
    if (permFor105(state.perms105, id) !== 'deny') return
    setPerm105(state.perms105, id, 'read', 'allow')
    save()
  },
  async removeTask(id: string) {
    const task = taskNamed(id)
    const refusal = task && systemOwned105(task)
    // A task that isn't there ends this without a word; one with a refusal gets it told before any
    // dialog opens.
    if (!task || refusal) return void (refusal && notify20('action', refusal))
    if (!(await confirmDlg132('Remove this scheduled task?', titleOf(task), 'Remove'))) return
    // One that only this device knows needs nobody's word.
    const isGone = !task.workerId || (await late.schedulerWorkerConfirm20?.(RELAY65, task.workerId, 'DELETE'))
    // No answer counts as a refusal too, so the task stays listed while the relay may still hold
    // it.
    if (!isGone) return void notify20('action', 'That task could not be removed just now. Try again.')
    // It may have it all the same, and would send it back.
    if (task.workerId) dropReminder(task.localId)
    else forgetReminder(task.localId)
    closeTask()
  },
}

/**
 * Both act on the opened task, so they may only be reached while its sheet is up; `open` is null
 * in the list.
 */
export const taskChanges = {
  read: (level: string) => permitTask(open!, 'read', level),
  write: (level: string) => permitTask(open!, 'write', level),
}

export function openTaskDetail105(id: string): void {
  open = id
}

export function closeTask(): void {
  open = null
}

/** True when it failed. */
function tellFailure(answer: { ok: boolean; error?: string } | undefined): boolean {
  // A missing answer isn't `ok` either. It gets the general sentence, as does a failure with an
  // empty `error`.
  if (answer?.ok) return false
  notify20('action', answer?.error || 'That did not work just now. Try again.')
  return true
}
