import { createChat } from '#chats/chat'
import { markChatNew76 } from '#chats/lists/unseen'
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import { openChat, state } from '#core/state'
import { stored } from '#core/storage'
import { momentOf } from '#core/when'
import { wholeChat } from '#core/whole-chats'
import { userZone } from '#core/zone'
import { tellingOf } from '#rules/language/languages'
import { neverTwice } from '#rules/never-twice'
import { cut } from '#rules/text'
import { describeTask } from '#rules/time/schedule'
import { type ClosedTask, closedForMs, type DueTask, type TaskRow } from '#rules/wire/task-routes'
import {
  claimFiring,
  deleteDropped,
  dueTasks,
  schedulerDeliveredPost20,
  schedulerList20,
  schedulerPatch20,
  schedulerTask,
  schedulerWorkerBase20,
} from '#schedule/ask-relay'
import { schedulerIdleCheck20, schedulerStartupCheck20 } from '#schedule/at-start-or-idle'
import { deliver } from '#schedule/deliver'
import { endLook } from '#schedule/due-banner'
import { comeAlong, isElsewhere } from '#schedule/follow-time-zone'
import { bringForward } from '#schedule/relay-lost-data'
import { followedVersion, noteVersion } from '#schedule/relay-version'
import { movePermission, sendToRelay, takeIn } from '#schedule/reminders'
import {
  droppedReminders,
  dropReminder,
  isPaused,
  type Reminder,
  reminderNamed,
  schedulerMirrorRead20,
  schedulerMirrorUpdate20,
} from '#schedule/reminders-here'
import { scheduleSays } from '#schedule/says'
import { processTtsRetries117 } from '#schedule/speech-retries'
import {
  type Firing,
  firingOfCopy,
  firingOfTask,
  isOvertaken,
  isStillToCome,
  isTold,
  messageIdOf,
  note,
  noteRun,
} from '#schedule/what-is-due'

/**
 * Tells what is due in the chat that is open: first what the relay has noticed, then what only this device knows of. All
 * tabs take turns.
 */
export const schedulerPoll20: (chat: Chat | null) => Promise<void> = neverTwice((chat: Chat | null) => {
  const poll = () => guard('Looking for what is due', () => look(chat), undefined)
  return navigator.locks ? navigator.locks.request('vexora-deliveries', poll) : poll()
})

async function look(open: Chat | null): Promise<void> {
  const hasTravelled = comeAlong()
  let due = await dueTasks(followedVersion())
  if (due?.isBehind) {
    // Until it knows better, the copies here count alone.
    due = (await guard('Bringing an old list up to date', bringForward, false)) ? await dueTasks() : null
  }
  const dropped = new Set(droppedReminders().flatMap(({ localId, workerId }) => [localId, workerId]))
  const tasks = (due?.tasks ?? []).filter(({ id, localId }) => !dropped.has(id) && !dropped.has(localId ?? null))
  // First, so that nothing tells that one of them was missed.
  if (due) await deleteDropped()
  const chat = open ?? placeFor(tasks)
  const following = due && guard('Following the relay’s list', () => follow(due, chat, hasTravelled), null)
  if (!chat) return void (await following)
  const firings = tasks.map(firingOfTask).filter(({ entry }) => !isStillToCome(entry))
  for (const firing of firings) await deliverSafely(firing, chat)
  const listed = await following
  await guard('Looking for idle routines', () => schedulerIdleCheck20(chat), undefined)
  await guard('Looking for routines of the start', () => schedulerStartupCheck20(chat, listed), undefined)
  await schedulerLocalDue20(chat, due !== null)
  endLook()
  if (due) await processTtsRetries117()
}

/** Whoever has no chat yet, or has deleted the last one, hears of it all the same. */
function placeFor(due: readonly DueTask[]): Chat | null {
  const isDue = due.length > 0 || schedulerMirrorRead20().some((entry) => firingOfCopy(entry, Date.now(), false))
  return isDue ? (openChat() ?? state.chats[createChat('Reminders')]!) : null
}

/** What the copies on this device say, also while no relay can be reached. */
export async function schedulerLocalDue20(chat: Chat, isRelayThere = false): Promise<void> {
  const now = Date.now()
  const due = schedulerMirrorRead20().filter((entry) => firingOfCopy(entry, now, isRelayThere))
  for (const { localId } of due) {
    // Whatever was told meanwhile has moved on.
    const entry = reminderNamed(localId)
    const firing = entry && firingOfCopy(entry, now, isRelayThere)
    if (firing) await deliverSafely(firing, chat)
  }
}

const deliverSafely = (firing: Firing, chat: Chat) =>
  guard('Telling what is due', () => deliver(firing, chat), undefined)

/** The state of the relay's list that the copies here have followed. */
let followed: unknown

/**
 * Brings the copies in step with the relay: what was moved, told or deleted elsewhere, paused or missed. Gives the tasks
 * when it had to ask for them.
 */
async function follow(
  { tasks: due, version }: { tasks: DueTask[]; version: unknown },
  chat: Chat | null,
  hasTravelled: boolean,
): Promise<TaskRow[] | null> {
  const unsent = schedulerMirrorRead20().filter(isUnsent)
  for (const { localId } of unsent) await sendToRelay(localId)
  if (version !== undefined && version === followed && unsent.length === 0 && !hasTravelled) return null
  const { ok, tasks, closed } = await schedulerList20()
  if (!ok) return null
  await guard('Bringing reminders in step with the relay', () => putBackLost(tasks, closed), undefined)
  let isAll = true
  for (const row of tasks) isAll = (await guard('Following a task', () => followTask(row, due, chat), false)) && isAll
  for (const task of closed) followEnd(task)
  if (isAll) followed = version
  noteVersion(version)
  return tasks
}

/** The relay was away or had no room when it was made, or the page was closed before it answered. */
function isUnsent(entry: Reminder): boolean {
  // An episode is spoken by the page, and nobody wants to be told on the phone that it is time for it.
  return entry.kind !== 'podcast117' && !entry.workerId && !entry.isRefused && isToCome(entry)
}

const isToCome = (entry: Reminder) =>
  !entry.done && !entry.delivered && (isPaused(entry) || (entry.nextTs ?? 0) > Date.now())

/** Either side may have lost what it had: the browser's data was cleared, or the relay begins anew. The other one still has it. */
async function putBackLost(tasks: readonly TaskRow[], closed: readonly ClosedTask[]): Promise<void> {
  const there = new Set([...tasks, ...closed].map(({ id }) => id))
  // An old phone that is taken up again: what isn't there was ended elsewhere so long ago that the relay has forgotten it. One that begins anew has been
  // found out before, and then no version is known.
  const followedAt = followedVersion()
  const isLongAway = followedAt > 0 && followedAt < Date.now() - closedForMs
  for (const entry of schedulerMirrorRead20()) {
    if (!entry.workerId || there.has(entry.workerId) || entry.done || entry.delivered) continue
    if (!isLongAway && !isToCome(entry)) continue
    // That device has another pairing code by now, or puts it back itself.
    if (entry.isOthers || isLongAway) {
      dropReminder(entry.localId)
      continue
    }
    schedulerMirrorUpdate20(entry.localId, { workerId: null, workerOk: null })
    await sendToRelay(entry.localId)
  }
  const here = new Set(
    [...schedulerMirrorRead20(), ...droppedReminders()].flatMap(({ localId, workerId }) => [localId, workerId]),
  )
  for (const { id, localId, isOwn } of tasks) {
    // Some are the work of the relay alone.
    if (!localId || here.has(id) || here.has(localId)) continue
    const task = await schedulerTask(id)
    if (task && !reminderNamed(localId)) takeIn(task, !isOwn)
  }
}

/** False when there is still something to tell. */
async function followTask(listed: TaskRow, due: readonly DueTask[], chat: Chat | null): Promise<boolean> {
  const { id, localId } = listed
  const copies = schedulerMirrorRead20()
  const entry = copies.find((one) => one.workerId === id) ?? copies.find((one) => localId && one.localId === localId)
  if (!listed.nextFire && isStillToCome(entry)) return false
  const row = await bringAlong(listed, entry)
  const { nextFire, on: enabled, status, lastResult, lastRun, runs, failCount, missedAt } = row
  if (entry) {
    const serverStatus147 = { ...entry.serverStatus147, status, lastResult, lastRun, runs, failCount, enabled }
    // What is still to be told stays due here as well: the relay may be gone when its chat is opened.
    const untold = due.find((task) => task.id === id)?.firedAt
    const isWaiting = untold && untold > (entry.postedFiredAt20 ?? 0)
    const nextTs = isWaiting ? untold : nextFire
    if (!entry.workerId) movePermission(entry.localId, id)
    const changed = await changedElsewhere(entry, row)
    const seen = { workerId: id, workerOk: true, serverStatus147, nextTs, isOthers: !row.isOwn }
    schedulerMirrorUpdate20(entry.localId, { ...changed, ...seen })
  }
  const text = entry?.text || row.textPreview || row.name
  const firing = { id, kind: row.kind, text, chatId: row.chatId, entry: entry ?? null, isRelayThere: true }
  if (status === 'paused' && failCount >= 3 && lastRun) {
    noteRun({ ...firing, firedAt: lastRun }, 'paused', lastResult || 'failed 3 times in a row')
  }
  return status !== 'missed' || !missedAt || tellMissed({ ...firing, firedAt: missedAt }, lastResult, chat)
}

/** Where the relay can't be told, the copy here takes its former times again, and the next look tries once more. */
async function bringAlong(row: TaskRow, entry?: Reminder): Promise<TaskRow> {
  if (!row.tz || !entry || !isElsewhere(row.tz, entry.rule)) return row
  const tz = userZone()
  const moved = await schedulerPatch20(row.id, { tz })
  return moved.ok ? { ...row, tz, nextFire: moved.task?.nextFire ?? null } : row
}

/** The new words or times that a paired device has given it. */
async function changedElsewhere(
  entry: Reminder,
  { id, textPreview, description, tz }: TaskRow,
): Promise<Partial<Reminder>> {
  const isOfHere = !tz || tz === entry.tz
  const isAsHere = isOfHere && textPreview === cut(entry.text ?? '', 70) && description === describeTask(entry.rule)
  const task = isAsHere || !entry.workerId ? null : await schedulerTask(id)
  return task ? { text: task.text, rule: task.rule, tz: task.tz } : {}
}

/** True once the relay knows that it's told. */
async function tellMissed(firing: Firing, why: string, open: Chat | null): Promise<boolean> {
  const { id, entry, firedAt, text } = firing
  const chat = (await wholeChat(firing.chatId)) ?? open ?? state.chats[createChat('Reminders')]!
  if (!isOvertaken(firing) && !isTold(firing, chat)) {
    const claim = await claimFiring(id, firedAt)
    if (claim === null || claim === 'held' || claim === 'later') return false
    if (claim !== 'told') {
      const telling = tellingOf(text, chat.messages)
      await readyToSay(telling)
      const about = { text: cut(text, 120), short: cut(text, 60), when: momentOf(firedAt, telling) }
      const line = scheduleSays(telling)('missed', about)
      await postAssistant20(chat, line, { id20: messageIdOf(firing), origin107: 'scheduled', untimed: text })
      markChatNew76(chat.id, 'success')
      await stored(chat)
      noteRun(firing, 'missed', why || 'the window passed while the app was closed')
      await guard(
        'Running what follows a missed task',
        async () => late.runHooks147?.('task.missed', chat.id, text, why),
        undefined,
      )
    }
  }
  note(firing, { postedFiredAt20: firedAt })
  if (entry) schedulerMirrorUpdate20(entry.localId, { delivered: true, deliveredAt: Date.now(), nextTs: null })
  return schedulerDeliveredPost20(schedulerWorkerBase20(), id, firedAt)
}

function followEnd({ id, closedAt, how }: ClosedTask): void {
  const entry = schedulerMirrorRead20().find(({ workerId }) => workerId === id)
  if (!entry || entry.done || entry.delivered) return
  if (how === 'removed') dropReminder(entry.localId)
  else if (how === 'done') schedulerMirrorUpdate20(entry.localId, { done: true, nextTs: null })
  else schedulerMirrorUpdate20(entry.localId, { delivered: true, deliveredAt: closedAt, nextTs: null })
}
