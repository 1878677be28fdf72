import { holdsOthersWords, isSentence } from '#chats/others-words'
import { guard } from '#core/guard'
import { newId } from '#core/ids'
import { onDisk } from '#core/late-writes'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { userZone } from '#core/zone'
import { mayHoldOthers, notePasted, noteWritten } from '#memory/of-others'
import { holdsWordsOfFile } from '#memory/records-for-question'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { describeRule, nextFire, type StoredRule } from '#rules/time/schedule'
import type { FullTask } from '#rules/wire/task-routes'
import { type Failed, schedulerCreate20, schedulerDelete20, schedulerPatch20 } from '#schedule/ask-relay'
import { setClock } from '#schedule/clock'
import {
  dropReminder,
  forgetReminder,
  isPaused,
  putReminder,
  type Reminder,
  type ReminderExtra,
  reminderNamed,
  schedulerMirrorRead20,
  schedulerMirrorUpdate20,
} from '#schedule/reminders-here'

export interface NewReminder {
  rule?: StoredRule | null
  kind?: string
  text?: string
  chatId?: string | null
  goalId?: string | null
  trackedId104?: string | null
  extra?: ReminderExtra
  /** The part of a message that has asked for it. Sent once more, it asks for the same, not for another one. */
  askedBy?: string
  /** The user orders it anew, and may have forgotten that it is there. */
  isOrdered?: true
}

/** Makes the copy on this device, and answers its id here. */
export function schedulerMirrorAdd20(given: NewReminder): string {
  const { rule = null, kind = 'reminder', text = '', chatId = null, extra } = given
  const tz = userZone()
  const now = Date.now()
  const latest = schedulerMirrorRead20().at(-1)?.createdAt ?? 0
  const localId = newLocalId(now)
  noteWritten(text)
  putReminder({
    ...{ localId, workerId: null, workerOk: null, rule, tz, kind, text, chatId },
    // Two that are made within one tick of the clock keep their order.
    createdAt: Math.max(now, latest + 1),
    nextTs: guard('Reckoning the next time', () => nextFire(rule, now, tz), null),
    ...{ delivered: false, deliveredAt: 0, done: false, timesDone: 0, lastDoneAt: null },
    ...{ nudged: false, nudgedAt: 0, deferredAt: 0 },
    goalId: textOf(given.goalId) || null,
    trackedId104: textOf(given.trackedId104) || null,
    extra: extra && typeof extra === 'object' && !Array.isArray(extra) ? extra : {},
    ...(given.askedBy && { askedBy: given.askedBy }),
  })
  setClock()
  return localId
}

const newLocalId = (now: number) => `lr-${now.toString(36)}-${Math.random().toString(36).slice(2, 6)}`

export interface Saved {
  localId: string
  /** False when the device has no room for it. Then nobody has it. */
  isKept: boolean
  /** The relay has it too. Otherwise it is told by this device alone, and sent again as soon as the relay answers. */
  isOnServer: boolean
  /** The same was planned before, and there is no second one. */
  isThere: boolean
}

/** Keeps something for its time: here first, then on the relay. `serverKind` is what the relay calls it, if not the same. */
export async function keepReminder(given: NewReminder, serverKind: string = given.kind ?? 'reminder'): Promise<Saved> {
  const watched = watchedBy(given)
  const isAskedAgain = (entry: Reminder) => Boolean(given.askedBy) && entry.askedBy === given.askedBy
  const isPlanned = (entry: Reminder) =>
    !isPaused(entry) && (watched ? watchedBy(entry) === watched : isSameThing(entry, given))
  const open = schedulerMirrorRead20().filter((entry) => !entry.done && !entry.delivered)
  const former = open.find(isAskedAgain) ?? open.find(isPlanned)
  if (former && watched) lookAsOften(former, given)
  const localId = former?.localId ?? schedulerMirrorAdd20(given)
  const isKept = reminderNamed(localId) !== undefined
  const [isOnServer] = await Promise.all([sendToRelay(localId, serverKind), onDisk()])
  repaint()
  return { localId, isKept, isOnServer, isThere: former !== undefined && !isAskedAgain(former) }
}

/** Told twice at the same time, in the same words, it would only disturb twice. */
function isSameThing(entry: Reminder, given: NewReminder): boolean {
  const thingOf = ({ kind = 'reminder', text = '', goalId, trackedId104, extra = {} }: NewReminder) =>
    JSON.stringify([
      kind,
      wordsOf(text),
      goalId || '',
      trackedId104 || '',
      extra.quietHours ?? '',
      extra.speak ?? false,
    ])
  const timeOf = ({ rule }: NewReminder, tz: string) => {
    // "Every other Tuesday" is counted from the day on which it was said, and a day that is left out changes no routine.
    const whole = rule && { ...rule, skips: null, start: null }
    const { count, of } = rule?.step ?? {}
    return whole
      ? JSON.stringify([whole.kind, describeRule({ ...whole, step: null }), count, of, nextFire(whole, Date.now(), tz)])
      : ''
  }
  const isTold =
    Boolean(given.isOrdered && wordsOf(given.text)) &&
    ['reminder', 'commitment', 'task'].includes(given.kind ?? 'reminder')
  return (
    isTold && thingOf(entry) === thingOf(given) && timeOf(entry, entry.tz ?? userZone()) === timeOf(given, userZone())
  )
}

const wordsOf = (text = '') => (text.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu) ?? []).join(' ')

/** What a watch looks at, whatever it was called and whoever ordered it: two of the same would tell all news twice. */
function watchedBy({ kind, extra = {} }: Pick<Reminder, 'kind' | 'extra'>): string {
  const { pageUrl, watch, quietHours } = extra
  const { label: _, tongue, ...what } = recordOf(watch)
  return kind === 'watch' && (pageUrl || watch) ? JSON.stringify([pageUrl, what, quietHours]) : ''
}

/** "Look every hour" may be said of what is watched already. */
function lookAsOften({ localId, rule, tz = userZone() }: Reminder, given: NewReminder): void {
  if (!given.rule || JSON.stringify(given.rule) === JSON.stringify(rule)) return
  schedulerMirrorUpdate20(localId, { rule: given.rule, nextTs: nextFire(given.rule, Date.now(), tz) })
}

/** Sets one anew that was deleted, as it was: for its goal, in its zone, and paused if it was. Answers its new id here. */
export async function keepAgain({ localId: _, ...entry }: Reminder): Promise<string | null> {
  const localId = newLocalId(Date.now())
  if (!putReminder({ ...entry, localId, workerId: null, workerOk: null })) return null
  setClock()
  await sendToRelay(localId)
  repaint()
  return localId
}

/**
 * Keeps what one sentence has asked for, all of it or nothing. One thing at several times becomes a set, which the user
 * sees, changes and takes back as one: `taskOfCopy` of any of them gives all.
 */
export async function keepReminders(given: readonly NewReminder[], serverKind?: string): Promise<Saved[]> {
  const sets = new Map(given.map(({ text = '' }) => [text, newId('set-')]))
  const isSet = ({ text }: NewReminder) => given.filter((one) => one.text === text).length > 1
  const saved = await Promise.all(
    given.map((one, place) => {
      const extra = isSet(one) ? { set: sets.get(one.text ?? '')!, ...one.extra } : one.extra
      const askedBy = one.askedBy && `${one.askedBy} ${place}`
      return keepReminder({ ...one, ...(extra && { extra }), ...(askedBy && { askedBy }) }, serverKind)
    }),
  )
  if (saved.every(({ isKept }) => isKept)) return saved
  for (const { localId, isKept, isThere } of saved) if (isKept && !isThere) forgetReminder(localId)
  return saved.map((one) => ({ ...one, isKept: false }))
}

/**
 * The relay holds a task that this device has lost, or that a paired one has made. Without a copy here nobody could change
 * it, or be told of it while the relay is away.
 */
export function takeIn(task: FullTask, isOthers: boolean): void {
  const { id, localId, kind, rule, tz, text, name, extra, enabled, nextFire } = task
  const { goalId104, trackedId104, isOfOthers, ...more } = extra
  // Earlier versions haven't told whose words it has.
  if (isOfOthers !== false) notePasted([text])
  putReminder({
    ...{ localId, workerId: id, workerOk: true, rule, tz, text, ...(name && { name }) },
    ...{ kind: kind === 'say' ? 'reminder' : kind, serverKind: kind, chatId: textOf(extra.chatId) || null },
    ...{ createdAt: Date.now(), nextTs: enabled ? nextFire : null, serverStatus147: { enabled }, isOthers },
    ...{ goalId: textOf(goalId104) || null, trackedId104: textOf(trackedId104) || null, extra: more },
  })
}

/** It was ordered where a model had read others, and says what the user hasn't: a paired device has to know that, too. */
const holdsWordsOf = (chat: Chat | undefined, text: string) =>
  chat !== undefined && holdsOthersWords(chat) && isSentence(text, chat)

/** Sent twice, it is still one task there. */
export async function sendToRelay(localId: string, kind?: string): Promise<boolean> {
  const entry = reminderNamed(localId)
  if (!entry) return false
  const { rule = null, text = '', chatId, extra = {}, goalId, trackedId104, tz = userZone() } = entry
  const isOfOthers = mayHoldOthers(text) || holdsWordsOf(state.chats[chatId ?? ''], text)
  const about = {
    isOfOthers,
    // A phone tells it while the app is closed, and says so there.
    ...(holdsWordsOfFile(`Reminder ${text}`) && { isOfFile: true }),
    ...(goalId && { goalId104: goalId }),
    ...(trackedId104 && { trackedId104 }),
  }
  const saved = await schedulerCreate20({
    ...{ kind: kind ?? entry.serverKind ?? entry.kind ?? 'say', rule, tz, text, localId },
    extra: { ...extra, ...about, ...(chatId && { chatId }) },
    quiet: Boolean(extra.quietHours),
    ...(isPaused(entry) && { enabled: false }),
  })
  if (saved.ok && !reminderNamed(localId)) {
    // Deleted meanwhile.
    void schedulerDelete20(saved.task.id)
    return false
  }
  if (saved.ok && entry.isFromBackup) return followBackup(entry, saved.task)
  const result = saved.ok ? await bringUpToDate(saved.task, localId) : saved
  if (saved.ok && result.ok) movePermission(localId, saved.task.id)
  schedulerMirrorUpdate20(
    localId,
    saved.ok && result.ok
      ? { workerId: saved.task.id, workerOk: true, lastError: '' }
      : { workerOk: false, ...(result.ok ? {} : refusal(result)), serverKind: kind ?? entry.serverKind },
  )
  return result.ok
}

/** The state of the relay is the newer one. What has been deleted there since is wanted again, so it is set anew. */
async function followBackup(entry: Reminder, task: FullTask): Promise<boolean> {
  const { isFromBackup: _, localId, ...kept } = entry
  const isGone = Boolean(entry.text) && !task.text
  if (!isGone) {
    const { id: workerId, rule, tz, text, enabled, nextFire } = task
    const state = {
      nextTs: enabled ? nextFire : null,
      serverStatus147: { ...entry.serverStatus147, status: '', enabled },
    }
    return putReminder({ ...kept, localId, workerId, workerOk: true, rule, tz, text, ...state })
  }
  const id = newLocalId(Date.now())
  if (!putReminder({ ...kept, localId: id })) return false
  dropReminder(localId)
  return sendToRelay(id)
}

const refusal = ({ error, isFinal = false }: Failed) => ({ lastError: error, isRefused: isFinal })

/** The relay may have had it all along, as it was before the user moved or paused it here. */
export async function bringUpToDate(task: FullTask, localId: string): Promise<{ ok: true } | Failed> {
  const entry = reminderNamed(localId)
  if (!entry) return { ok: true }
  const { rule = null, text = '', tz = task.tz } = entry
  const isMoved = task.rule !== undefined && JSON.stringify([task.rule, task.tz]) !== JSON.stringify([rule, tz])
  const change = {
    ...(isMoved && rule && { rule, tz }),
    // What is over there has no words any more.
    ...(task.text && task.text !== text && { text }),
    ...(isPaused(entry) && task.enabled && { enabled: false }),
  }
  return Object.keys(change).length > 0 ? schedulerPatch20(task.id, change) : { ok: true }
}

/** What the user allows a task stays when it gets its id on the relay. */
export function movePermission(localId: string, id: string): void {
  const { items } = state.perms105
  if (!Object.hasOwn(items, localId)) return
  items[id] = items[localId]!
  delete items[localId]
  save()
}
