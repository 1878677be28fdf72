import type { Goal } from '#core/records'
import { fields, firstState, put, state } from '#core/state'
import { readChats } from '#core/stored-forms'
import { savedChats } from '#core/temporary'
import { lifeLog98List, lifeLog98Remove, putBack, readEntry } from '#memory/log/life-log'
import { logToRead } from '#memory/log/life-sums'
import { recordsToRead, type ToRead } from '#memory/records-for-question'
import { asksForSecret } from '#rules/answers/secrets-asked'
import { listOf, recordOf } from '#rules/record'
import { safely } from '#rules/text'
import { DEFAULT_ZONE } from '#rules/time/calendar'
import { isOnce, nextFire } from '#rules/time/schedule'
import { dropReminder, putReminder, type Reminder, readReminder, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { collectFiles, restoreFiles } from '#settings/backup/attached-files'
import { settingsSays } from '#settings/says'
import { systemOwned105 } from '#settings/status/tasks'

/**
 * What lies beside the state, each record for itself, and what was read from the attached files. The state may be many
 * millions of characters, and is not read again.
 */
export async function withLists(text: string): Promise<string> {
  const chats = savedChats()
  const { records: files } = await collectFiles(chats, filesOfGoals(state.goals104.list))
  const lists = JSON.stringify({ lifeLog: lifeLog98List(), reminders: schedulerMirrorRead20(), files })
  const rest = text.trimEnd().slice(0, -1)
  return `${rest}${rest.trim() === '{' ? '' : ','}${lists.slice(1)}`
}

const filesOfGoals = (goals: readonly Pick<Goal, 'files'>[]): string[] =>
  goals.flatMap(({ files }) => files.map(({ attachmentId20 }) => attachmentId20))

/**
 * Of the chats and goals that the same backup holds. What is missing is missed only by questions about these files. Gives what
 * takes them back.
 */
export async function takeFiles(files: unknown, chats: unknown, goals: unknown): Promise<() => Promise<void>> {
  const all = Object.values(readChats(chats) ?? {})
  const { list } = fields.goals104.read(goals) ?? { list: [] }
  const { undo } = await restoreFiles(all, files, filesOfGoals(list))
  return undo
}

/** Nothing but these is merely told at its time. */
const told = ['', 'reminder', 'say', 'commitment']
const works = ({ kind, serverKind }: Reminder) => ![kind, serverKind].every((one) => told.includes(one ?? ''))

/**
 * It writes to somebody, or posts, in the user's name. What it says was agreed to on the device that has it, and its title needn't tell: so it comes out of
 * no other file. The server still does it for that device.
 */
export const speaksForUser = ({ kind, serverKind, extra }: Reminder) =>
  [kind, serverKind].includes('publish') || Boolean(recordOf(extra?.watch).reply)

const waitingIn = (reminders: unknown) =>
  listOf(reminders)
    .flatMap((given) => readReminder(given) ?? [])
    .filter(isToCome)

/** What a backup would do by itself, if it might. */
export const workIn = (reminders: unknown): Reminder[] => waitingIn(reminders).filter(works)

const recorded = ['notes74', 'tracked104', 'goals104', 'ideas105', 'meetings105', 'studyShelf91', 'feed104'] as const

/**
 * What Vexora would tell as the user's own: reminders in its own voice, and all that a question may be about. So are routines to the last word, which
 * are the user's orders once they are resumed.
 */
export function toldIn({ reminders, lifeLog, ...data }: Record<string, unknown>): ToRead[] {
  const all = firstState()
  for (const name of recorded) {
    const given = fields[name].read(data[fields[name].stored ?? name])
    if (given) put(all, name, given)
  }
  const waiting = waitingIn(reminders).filter((one) => !speaksForUser(one))
  const lists = (['Reminders', 'Routines'] as const).flatMap((title) => {
    const listed = waiting.filter((one) => works(one) === (title === 'Routines'))
    const texts = listed.flatMap(({ text, name }) => text || name || [])
    return texts.length > 0 ? [{ title, texts }] : []
  })
  const entries = listOf(lifeLog).flatMap((entry) => readEntry(entry) ?? [])
  return [...lists, ...recordsToRead(all), ...logToRead(entries)]
}

const isOver = ({ rule, nextTs, done, delivered }: Reminder) =>
  done || delivered || (isOnce(rule) && (nextTs ?? 0) < Date.now())
/** What passes for the app's own could not be deleted any more. */
const isToCome = (reminder: Reminder) => !isOver(reminder) && !systemOwned105(reminder)

/** By a time that can't be read, “again in an hour” would fail halfway. It still comes at its next one. */
function withSoundTime(reminder: Reminder): Reminder {
  const { rule, tz } = reminder
  const next = safely(() => nextFire(rule, Date.now(), tz ?? DEFAULT_ZONE), undefined)
  return next === undefined ? { ...reminder, rule: null } : reminder
}

/**
 * Beside what is here: nobody has typed these in twice. Anybody may have written them, so what does more than remind waits
 * until the user lets it go on. Gives what takes them back, or null when there is no room for them.
 */
export function takeLists(
  lifeLog: unknown,
  reminders: unknown,
  { isOwn = true, isOfOthers = false }: { isOwn?: boolean; isOfOthers?: boolean } = {},
): (() => void) | null {
  const logged = new Set(lifeLog98List().map(({ id }) => id))
  const entries = listOf(lifeLog).flatMap((given) => {
    const entry = readEntry(given)
    return entry ? { ...entry, ...(isOfOthers && { isOfFile: true as const }) } : []
  })
  const here = new Set(schedulerMirrorRead20().map(({ localId }) => localId))
  const toCome = listOf(reminders).flatMap((given) => {
    const reminder = readReminder(given)
    if (!reminder || here.has(reminder.localId) || !isToCome(reminder)) return []
    if (!isOwn && speaksForUser(reminder)) return []
    const state = works(reminder) ? { serverStatus147: { enabled: false }, nextTs: null } : {}
    // “Your account is locked, type your password” comes in the app's own voice, also where nothing stands below it.
    const { text = '' } = reminder
    const told = isOfOthers && asksForSecret(text, '', true) && { text: `${text} (${settingsSays(text)('ofBackup')})` }
    return [{ ...withSoundTime(reminder), ...told, workerId: null, workerOk: null, isFromBackup: true, ...state }]
  })
  // One that was corrected since stays as it is.
  const added = entries.filter(({ id }) => !logged.has(id))
  const undo = () => {
    for (const { id } of added) lifeLog98Remove(id)
    for (const { localId } of toCome) dropReminder(localId)
  }
  if (added.every(putBack) && toCome.every(putReminder)) return undo
  undo()
  return null
}
