import { deviceList } from '#core/device-list'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { shape } from '#core/readers'
import type { Chat, TaskRun } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { holdsWordsOfFile } from '#memory/records-for-question'
import { begunLarge, cut, safely } from '#rules/text'
import { clockText, DEFAULT_ZONE } from '#rules/time/calendar'
import { isOnce, lastFire, nextFire } from '#rules/time/schedule'
import type { DueTask } from '#rules/wire/task-routes'
import { tellOverScreen } from '#schedule/over-screen'
import { idOf, type Reminder, schedulerMirrorRead20, schedulerMirrorUpdate20 } from '#schedule/reminders-here'
import { settingsSays } from '#settings/says'
import { recordRun105 } from '#settings/status/records'

/** A task whose time has come, whoever has noticed it: the relay, or this device by its own copy. */
export interface Firing {
  id: string
  kind: string
  text: string
  /** Empty when it belongs to no chat. */
  chatId: string
  /** The time that was meant. */
  firedAt: number
  /** What came of it, when the relay has done it. */
  result?: string
  /** The relay has answered just now, so it can be asked who tells it. */
  isRelayThere: boolean
  /** The copy on this device. A task of a paired device has none. */
  entry: Reminder | null
}

export function firingOfTask(task: DueTask): Firing {
  const { id, kind, text, name, chatId, firedAt, result, localId } = task
  const copies = schedulerMirrorRead20()
  // When the relay's answer was lost, the copy doesn't know the task yet.
  const entry =
    copies.find((copy) => copy.workerId === id) ?? copies.find((copy) => localId && copy.localId === localId)
  const told = { text: text || name, ...(result && { result }) }
  return { id, kind, chatId, firedAt, ...told, entry: entry ?? null, isRelayThere: true }
}

/** Null as long as it isn't due. Of several times that were missed only the last one counts. */
export function firingOfCopy(entry: Reminder, now: number, isRelayThere: boolean): Firing | null {
  const { nextTs, rule, tz = DEFAULT_ZONE, kind = '', text, name, chatId } = entry
  if (entry.delivered || !nextTs || nextTs > now) return null
  const firedAt = safely(() => lastFire(rule, nextTs, now, tz), null) ?? nextTs
  const about = { id: idOf(entry), kind, text: text || name || '', chatId: chatId ?? '' }
  return { ...about, firedAt, entry, isRelayThere }
}

/**
 * "Every evening until Sunday" is one reminder for each of them: after a week away only the last one that was missed is told, as of what comes for
 * good. The pill of the morning is told all the same once that of the evening has come, but no longer waits above another chat (`isSeen`).
 */
export function isOvertaken({ entry, firedAt }: Firing, isSeen = false): boolean {
  const set = entry?.extra?.set
  const now = Date.now()
  const comesLater = ({ localId, text, done, extra, rule, tz = DEFAULT_ZONE }: Reminder) => {
    if (done || extra?.set !== set || localId === entry!.localId || text !== entry!.text) return false
    const next = safely(() => nextFire(rule, firedAt, tz), null)
    return next !== null && next <= now && (isSeen || hourAt(next, tz) === hourAt(firedAt, tz))
  }
  return set !== undefined && schedulerMirrorRead20().some(comesLater)
}

const hourAt = (at: number, zone: string) => clockText(at, zone).slice(11)

/** What this device remembers of a task's latest firing. */
interface Seen {
  postedFiredAt20?: number
  /** Which firing was held back last, and why, so that the history tells it once. */
  held20?: string
  /** The latest firing that the user has seen waiting in another chat, and closed. */
  closed20?: number
}

/** For tasks without a copy here. */
const others = deviceList('vexora-told:', readSeen, (one, other) => one.at - other.at)
const mostOthers = 100

function readSeen(value: unknown): (Seen & { id: string; at: number }) | null {
  const seen = readFields(value)
  return seen?.id ? seen : null
}

const readFields = shape((): Seen & { id: string; at: number } => ({ id: '', at: 0 }))

function seenOf({ id, entry }: Firing): Seen {
  return (entry ? schedulerMirrorRead20().find(({ localId }) => localId === entry.localId) : others.get(id)) ?? {}
}

export function note(firing: Firing, seen: Seen): void {
  const { id, entry } = firing
  if (entry) return void schedulerMirrorUpdate20(entry.localId, seen)
  others.put({ ...seenOf(firing), ...seen, id, at: Date.now() })
  for (const old of others.all().slice(0, -mostOthers)) others.remove(old.id)
}

/** The clocks of relay and device may differ by this. */
const clocksDiffer = 120_000

/**
 * A server whose clock runs ahead for a moment, as after a start without a network, takes for missed what is still to come. The
 * device knows the moment of a one-off itself. Once the clock is right, the server takes it back too.
 */
export function isStillToCome(entry: Reminder | null | undefined): boolean {
  if (!entry?.rule || !isOnce(entry.rule) || entry.delivered || entry.done) return false
  return safely(() => nextFire(entry.rule, Date.now() + clocksDiffer, entry.tz ?? DEFAULT_ZONE), null) !== null
}

/** The same wherever it's posted, so that a chat that two devices share holds it once. */
export const messageIdOf = ({ id, firedAt }: Firing): string => `due-${id}-${firedAt}`

/** It stands in the chat, or stood there once. */
export function isTold(firing: Firing, chat: Chat): boolean {
  const { postedFiredAt20 = 0 } = seenOf(firing)
  return (
    postedFiredAt20 > firing.firedAt - clocksDiffer || chat.messages.some(({ id20 }) => id20 === messageIdOf(firing))
  )
}

export const isClosed = (firing: Firing): boolean => (seenOf(firing).closed20 ?? 0) > firing.firedAt - clocksDiffer

/** True the first time for each firing and reason: it's looked at once a minute. */
function isNews(firing: Firing, reason: string): boolean {
  const held20 = `${firing.firedAt} ${reason}`
  if (seenOf(firing).held20 === held20) return false
  note(firing, { held20 })
  return true
}

const elsewhere = 'another chat'

/** True the first time that a firing is due while its own chat isn't open. */
export const isNewsElsewhere = (firing: Firing): boolean => isNews(firing, elsewhere)

/** When it is due, wherever the user is: over what hides the chats, and aloud where they want that. */
export function sayReminder(firing: Firing): void {
  const { entry, chatId } = firing
  // Below the message stands whence it is, which nobody hears.
  const isOfFile = holdsWordsOfFile(`Reminder ${firing.text}`)
  const text = isOfFile ? `${begunLarge(settingsSays(firing.text)('ofBackup'))}: ${firing.text}` : firing.text
  void guard('Telling a reminder over a screen', () => tellOverScreen({ text, chatId }), undefined)
  const speak = entry?.extra?.speak === true
  void guard('Reading a reminder aloud', async () => late.speakDeliveryText117?.(`Reminder: ${text}`, { speak }), null)
}

/** A line in the history of the task. */
export function noteRun(firing: Firing, outcome: TaskRun['outcome'], found: string, detail = ''): void {
  if (!isNews(firing, `${outcome} ${found}`)) return
  recordRun105(state.runs105, { taskId: firing.id, outcome, found: cut(found, 200), detail })
  save()
}
