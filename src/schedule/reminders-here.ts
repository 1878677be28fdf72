import { deviceList } from '#core/device-list'
import { readDevice, removeDevice } from '#core/device-store'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { isRecord, listOf } from '#rules/record'
import { asLine, textOf } from '#rules/text'
import { clockText } from '#rules/time/calendar'
import type { StoredRule } from '#rules/time/schedule'
import type { DeliveryLog } from '#rules/time/schedule-commit'

/**
 * Something that is to be done or said at its time, as this device keeps it. It is made before the relay hears of it, so
 * that a relay that is away loses nothing, and holds what this device has seen of it since.
 */
export interface Reminder {
  localId: string
  /** Its id on the relay; none when the relay has never heard of it. */
  workerId?: string | null
  /** Null while no answer is known, false when the relay did not keep it. */
  workerOk?: boolean | null
  /** What the relay said then. It's never shown. */
  lastError?: string
  /** It would say the same again, so it isn't asked once more. */
  isRefused?: boolean
  /** What the relay is to call it, when that isn't its kind here. */
  serverKind?: string | undefined
  rule?: StoredRule | null
  /** The zone of the rule's times. */
  tz?: string
  kind?: string
  text?: string
  name?: string
  chatId?: string | null
  createdAt?: number
  /** Its next time, in milliseconds since 1970, as all times here. */
  nextTs?: number | null
  delivered?: boolean
  deliveredAt?: number
  done?: boolean
  timesDone?: number
  lastDoneAt?: number | null
  nudged?: boolean
  nudgedAt?: number
  deferredAt?: number
  goalId?: string | null
  trackedId104?: string | null
  extra?: ReminderExtra
  /** The latest firing that was told here. */
  postedFiredAt20?: number
  /** The latest firing that was seen waiting in another chat, and closed. */
  closed20?: number
  /** When the user first wrote on with it in view. */
  passedAt?: number
  decision149?: 'send' | 'skip'
  decisionReason149?: string
  serverStatus147?: ServerStatus | null
  delivery?: DeliveryLog
  /** The latest episode of a podcast that was made by itself. */
  podcastLast147?: { outcome: string; title: string; at: number }
  /** A paired device has made it, and sees to it that the relay has it. */
  isOthers?: boolean
  /** From a file: where the relay still has it, it may have been changed since. */
  isFromBackup?: boolean
  /** Deleted here, and still to be deleted on the relay. */
  dropped?: true
  /** The part of a message that has asked for it. */
  askedBy?: string
  /** "system" for what the app does by itself. */
  origin?: string
}

export interface ReminderExtra {
  chatId?: string | null
  pageUrl?: string
  /** "22:00-07:00" */
  quietHours?: string
  speak?: boolean
  /** One thing at several times is kept as several reminders, which have this in common. */
  set?: string
  /** It takes the place of one time of this series, by its id on the device that has moved it. */
  insteadOf?: string
  /** When it was put off, after it had come. */
  putOffAt?: number
  [more: string]: unknown
}

/** What the relay says of a task. */
export interface ServerStatus {
  status?: string
  lastResult?: string
  lastRun?: number
  runs?: number
  failCount?: number
  enabled?: boolean
}

type Kept = Reminder & { id: string }

const kept = deviceList('vexora-reminder:', readEntry, (one, other) => (one.createdAt ?? 0) - (other.createdAt ?? 0))
/** Where earlier versions kept them, all in one list. */
const former = 'vexora-reminders20'
const most = 50

/** What a relay knows it by, and its runs and permissions. */
export const idOf = ({ workerId, localId }: Reminder): string => workerId || localId

const kindsOfWork = ['task', 'watch', 'podcast117', 'publish']

/** Something is done at its time; all others are merely told. */
export const isWork = ({ kind = '', serverKind = '' }: Pick<Reminder, 'kind' | 'serverKind'>): boolean =>
  kindsOfWork.includes(kind) || kindsOfWork.includes(serverKind)

/** The user has stopped it for a while, or the relay has after failures. */
export const isPaused = ({ serverStatus147: said }: Reminder): boolean =>
  said?.enabled === false || said?.status === 'paused'

/** In the order in which they were added. Whoever has waited for something reads it anew. */
export function schedulerMirrorRead20(): Reminder[] {
  return allKept().filter(({ dropped }) => !dropped)
}

function allKept(): Reminder[] {
  const entries = readDevice(former, listOf).filter(isRecord)
  const isTaken = ({ localId, workerId, ...entry }: Record<string, unknown>, place: number) => {
    const id = textOf(localId) || textOf(workerId) || `lr-${place}`
    return kept.put({
      createdAt: place,
      ...entry,
      localId: id,
      id,
      ...(workerId ? { workerId: textOf(workerId) } : {}),
    })
  }
  if (entries.length > 0 && entries.every(isTaken)) removeDevice(former)
  return kept.all()
}

/** What has been deleted here, and perhaps not on the relay yet. */
export function droppedReminders(): Reminder[] {
  return allKept().filter(({ dropped }) => dropped)
}

/**
 * Deletes all of them here. They are remembered by their ids alone, until the relay has deleted them too. What a paired
 * device has made stays there.
 */
export function dropAllReminders(): Reminder[] {
  for (const { localId, isOthers } of allKept()) (isOthers ? dropReminder : forgetReminder)(localId)
  return droppedReminders()
}

/** Deletes it here, and remembers its ids until the relay has none of it either: it may have it without having said so. */
export function forgetReminder(localId: string): void {
  const { workerId = null, workerOk } = kept.get(localId) ?? {}
  if (workerId || workerOk !== undefined) kept.put({ id: localId, localId, workerId, dropped: true })
  else kept.remove(localId)
}

export function reminderNamed(id: string | null | undefined): Reminder | undefined {
  if (!id) return undefined
  // Only what is known by the id of the relay has to be looked for among all.
  const own = kept.get(id)
  return own && !own.dropped ? own : schedulerMirrorRead20().find(({ workerId }) => id === workerId)
}

/** The one that a message tells, by the id that `messageIdOf` gives that. */
export const reminderTold = (messageId: string = ''): Reminder | undefined =>
  reminderNamed(/^due-(.+)-\d+$/.exec(messageId)?.[1])

/** What has come within a day can still be meant: "again in ten minutes", "tomorrow, same time". */
export const cameWithin = (days: number = 1): Reminder[] =>
  schedulerMirrorRead20().filter(
    ({ delivered, deliveredAt = 0 }) => delivered && Date.now() - deliveredAt < days * dayMs,
  )
const dayMs = 86_400_000

/**
 * What has come for another chat: it stands above the open one until somebody goes there, closes it or has long written on, and "done" may be said of
 * it here. The latest is the last.
 */
export const waitingAbove = (chatId: string | undefined): Reminder[] =>
  unanswered(chatId).filter(({ nextTs, closed20 = 0 }) => nextTs! > closed20)

function unanswered(chatId: string | undefined): Reminder[] {
  const now = Date.now()
  const isThere = (entry: Reminder) => {
    const { nextTs, chatId: own } = entry
    return (
      nextTs &&
      nextTs <= now &&
      own &&
      own !== chatId &&
      state.chats[own] &&
      !entry.done &&
      !entry.delivered &&
      !isPaused(entry)
    )
  }
  const those = schedulerMirrorRead20().filter((entry) => isThere(entry) && !isWork(entry))
  return those.sort((one, other) => one.nextTs! - other.nextTs!)
}

/**
 * Whoever still writes on two days later has left it be: it moves out of the way. Who was away meanwhile sees it first. It isn't done, and stands last
 * in the list of all.
 */
export function passBy(chatId: string): void {
  const now = Date.now()
  for (const { localId, nextTs, passedAt = 0 } of waitingAbove(chatId)) {
    if (passedAt < nextTs!) schedulerMirrorUpdate20(localId, { passedAt: now })
    else if (now - passedAt > 2 * dayMs) schedulerMirrorUpdate20(localId, { closed20: now })
  }
}

/** It came on another day, nobody has said what became of it, and it stands above no chat any more. */
export const isLeft = ({ nextTs, closed20 = 0 }: Reminder): boolean =>
  Boolean(nextTs && nextTs <= closed20 && nextTs < Date.now() - dayMs)

/** What a model is told of them: "took it" is an answer to what no message of this chat holds. What is of another day says so. */
export function remindersAbove(chat: Chat): string {
  const today = clockText(Date.now(), userZone()).slice(0, 10)
  const came = unanswered(chat.id)
    .filter(({ nextTs }) => Date.now() - nextTs! < 14 * dayMs)
    .slice(-3)
    .map(({ text, name, nextTs }) => {
      const at = clockText(nextTs!, userZone())
      return `“${asLine(text || name || '')}” at ${at.startsWith(today) ? at.slice(11) : at}`
    })
  return came.length > 0 ? `Reminders that have come, and that nobody has answered: ${came.join(', ')}` : ''
}

/** False when the device has no room for it. */
export function putReminder(entry: Reminder): boolean {
  const isKept = kept.put({ ...entry, id: entry.localId })
  const all = schedulerMirrorRead20()
  const closed = all.filter(({ done, delivered, localId }) => (done || delivered) && localId !== entry.localId)
  // What is still to come is never dropped for room.
  for (const { localId } of closed.slice(0, Math.max(0, all.length - most))) kept.remove(localId)
  return isKept
}

/** Each change is made to what is stored now. Nothing happens when it is gone. */
export function schedulerMirrorUpdate20(localId: string, patch: Partial<Reminder>): void {
  const entry = kept.get(localId)
  if (entry) kept.put({ ...entry, ...patch })
}

export function dropReminder(localId: string): void {
  kept.remove(localId)
}

/** For callers that hold the whole list and have not waited since they read it: what isn't in it goes. */
export function schedulerMirrorWrite20(list: readonly Reminder[] = []): void {
  const ids = new Set(list.map(({ localId }) => localId))
  for (const { localId } of schedulerMirrorRead20()) if (!ids.has(localId)) kept.remove(localId)
  for (const entry of list) putReminder(entry)
}

const forms: { [Name in keyof Reminder]?: 'string' | 'number' | 'object' } = {
  ...{ kind: 'string', name: 'string', text: 'string', tz: 'string' },
  ...{ createdAt: 'number', nextTs: 'number', rule: 'object', extra: 'object' },
}
/** Until there is one. All else is missing where it isn't known. */
const none: readonly string[] = ['nextTs', 'rule'] satisfies (keyof Reminder)[]

/** Also from a file, which anybody may have written: what has another form there counts as not said. */
export function readReminder(value: unknown): Reminder | null {
  if (!isRecord(value) || typeof value.localId !== 'string' || !value.localId) return null
  const isSound = ([name, member]: [string, unknown]) => {
    const form = forms[name as keyof Reminder]
    return !form || (member === null ? none.includes(name) : typeof member === form)
  }
  return { ...Object.fromEntries(Object.entries(value).filter(isSound)), localId: value.localId }
}

function readEntry(value: unknown): Kept | null {
  const reminder = readReminder(value)
  return reminder && { ...reminder, id: reminder.localId }
}
