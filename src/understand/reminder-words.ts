import { isAnythingConnected } from '#connectors/records'
import type { Chat, Message } from '#core/records'
import { userZone } from '#core/zone'
import { findRecords } from '#memory/find-record'
import { isAble } from '#models/abilities'
import { askedHours, exceptedDays } from '#rules/asks/asked-hours'
import {
  doneName,
  namesSeconds,
  ordersReminder,
  reminderAsk,
  timeIn,
  timesIn,
  untimedOrder,
  wholeTime,
  withoutSeconds,
} from '#rules/asks/reminder-asks'
import { routineAsk } from '#rules/asks/routine-asks'
import { seriesAsk, watchAsk } from '#rules/asks/watch-asks'
import { anyOf } from '#rules/phrases'
import { recordOf } from '#rules/record'
import { isOnce } from '#rules/time/schedule'
import { ruleArgumentsOf } from '#rules/time/spoken-time'
import { type Reminder, reminderNamed, schedulerMirrorRead20 } from '#schedule/mirror'
import { reminderFind20 } from '#schedule/reminders'
import { commitmentLike20 } from '#talk/conversation'
import type { Understanding } from '#wishes/intents'

declare module '#core/records' {
  interface Message {
    /** The reminder that an answer speaks of, by its id on this device. */
    reminderId?: string
    /** An answer that asks when to remind of this. */
    untimed?: string
  }
}

type Wish = Pick<Understanding, 'intent'> & Partial<Understanding>

const lastAnswer = ({ messages }: Chat): Message | undefined => messages.findLast(({ role }) => role === 'assistant')

/** The reminder that "it" means: the one that was set or told last. */
export function spokenOf(chat: Chat): Reminder | undefined {
  const { reminderId, id20 = '' } = lastAnswer(chat) ?? {}
  return reminderNamed(reminderId ?? /^due-(.+)-\d+$/.exec(id20)?.[1])
}

/** Where the words leave no doubt no model has to read them: a slow one would take half a minute. */
export function reminderTurn(text: string, chat: Chat): Wish | null {
  if (!isAble('reminders')) return null
  const hours = askedHours(text)
  const except = exceptedDays(text)
  return (
    (hours && within(wishIn(hours.rest, chat), hours.between)) ??
    (except && leavingOut(wishIn(except.rest, chat), except.days)) ??
    wishIn(text, chat)
  )
}

/**
 * An order whose time nobody could read. Left to a model that only talks, it would be called done, and missed. One that
 * speaks of no time at all may ask for something that is known: then it counts only where no model could tell.
 */
export function reminderWithoutModel(text: string, isTalk: boolean): Wish | null {
  const thing = isAble('reminders') ? untimedOrder(text, isTalk) : null
  return thing ? create(thing, null) : null
}

function leavingOut(wish: Wish | null, excepted: readonly number[]): Wish | null {
  const args = recordOf(wish?.schedule?.args)
  const days = Array.isArray(args.days) ? args.days.filter((day) => !excepted.includes(day)) : []
  return wish && days.length > 0 ? { ...wish, schedule: { ...wish.schedule, args: { ...args, days } } } : null
}

/** Only what comes several times a day can keep to hours. */
function within(wish: Wish | null, between: [string, string]): Wish | null {
  const { schedule, watchOrder } = wish ?? {}
  const args = recordOf(watchOrder ? (watchOrder.args ?? { every_minutes: 60 }) : schedule?.args)
  if (!wish || !args.every_minutes) return null
  const kept = { ...args, between }
  return watchOrder
    ? { ...wish, watchOrder: { ...watchOrder, args: kept } }
    : { ...wish, schedule: { ...schedule, args: kept } }
}

function wishIn(text: string, chat: Chat): Wish | null {
  const [now, zone] = [Date.now(), userZone()]
  const { untimed } = lastAnswer(chat) ?? {}
  const time = untimed ? wholeTime(text) : null
  if (untimed && time) return create(untimed, ruleArgumentsOf(time, now, zone))
  const watchOrder = watchAsk(text, now, zone)
  if (watchOrder) return { intent: 'schedule_action', watchOrder }
  const last = spokenOf(chat)
  const series = seriesWish(text, last)
  if (series) return series
  // Nothing comes to the second, so its minutes are asked for.
  if (ordersReminder(text) && !timeIn(text) && namesSeconds(text)) {
    const ask = reminderAsk(withoutSeconds(text), now, zone)
    return create(ask?.wants === 'create' ? ask.text : 'Timer', null)
  }
  const ask = reminderAsk(text, now, zone, Boolean(last))
  const mayDo = isAnythingConnected() || !ofServices.test(text)
  const routine = !ask && mayDo ? routineAsk(text, now, zone) : null
  if (routine) return create(routine.text, routine.args, 'task')
  if (!ask) return finished(text)
  // "Done" after a reminder says that it was heeded, and ends no series.
  if (ask.wants === 'done' && last?.kind !== 'commitment') return null
  if (ask.wants === 'create') return create(ask.text || last?.text || '', ask.args)
  if (ask.wants === 'list' || ask.wants === 'clear') return { intent: 'schedule_action', reminderOrder: ask }
  const task = ask.name || last?.localId || ''
  // One of another device, or none at all: then a model finds out what is meant.
  if (ask.name && findRecords(schedulerMirrorRead20().map(titled), ask.name).length === 0) return null
  return { intent: 'schedule_action', reminderOrder: { ...ask, task } }
}

/** "Stop it" ends what comes again and again, when that was spoken of last. */
function seriesWish(text: string, last: Reminder | undefined): Wish | null {
  const ask = seriesAsk(text)
  if (!ask) return null
  const { wants, name } = ask
  const waiting = schedulerMirrorRead20().filter(({ done, delivered }) => !done && !delivered)
  const series = waiting.filter(({ rule }) => !isOnce(rule))
  // "The weather every morning" names its time too.
  const named = (words: string) => (words ? findRecords(waiting.map(titled), words).map(({ id }) => id) : [])
  const found = [name, withoutTimes(name)].map(named).find(({ length }) => length > 0) ?? []
  const isLast = !name && last && series.some(({ localId }) => localId === last.localId)
  const task = found.length > 1 ? name : (found[0] ?? (isLast ? last.localId : ''))
  return task ? { intent: 'schedule_action', reminderOrder: { wants, task } } : null
}

const withoutTimes = (text: string) =>
  timesIn(text)
    .reduceRight((left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`, text)
    .replace(/\s+/g, ' ')
    .replace(/^\s*(?:the|die|das|den) |^\s+|\s+$/gi, '')

const titled = ({ localId, text, name }: Reminder) => ({ id: localId, title: text || name || '' })

function finished(text: string): Wish | null {
  const name = doneName(text)
  const open = name ? schedulerMirrorRead20().filter(({ done }) => !done) : []
  const found = name ? reminderFind20(open, name) : null
  return found && 'record' in found
    ? { intent: 'schedule_action', reminderOrder: { wants: 'done', task: found.record.localId } }
    : null
}

const create = (text: string, args: object | null, kind = 'say'): Wish => ({
  intent: 'schedule_reminder',
  schedule: { kind, text, args: { ...args } },
  timeFromWords: true,
})

/** Nothing that wants a connected service is promised for each morning as long as there are none. */
const ofServices = anyOf(
  'email, emails, e-mail, e-mails, mail, mails, inbox, calendar, appointments, posteingang, kalender, termine, correo, calendario, agenda',
  'i',
)

const wishes = anyOf(
  `remind, reminder, reminders, alarm, timer, wake me, don't forget, don't let me forget, ping me, scheduled, my schedule,
  erinnere, erinner, erinnern, erinnerung, erinnerungen, weck, wecke, wecken, wecker, rappelle, rappelle-moi, rappel, rappels,
  réveille-moi, recuérdame, recuerdame, recordarme, recordatorio, recordatorios, alarma, temporizador, despiértame, avísame, lembre-me,
  lembra-me, me lembre, me lembra, ricordami, svegliami, herinner, przypomnij, hatırlat, напомни, напомните, разбуди, нагадай`,
  'i',
)
/** With a time beside them, they may be more than talk. */
const urges = anyOf(
  `vergiss nicht, denk daran, denk dran, denke daran, no olvides, que no se me olvide, n'oublie pas, non dimenticare`,
  'i',
)
const inOtherScripts = /提醒|闹钟|计时器|定时器|叫醒|别忘了|リマインド|알려줘|ذكرني|याद दिला/

/** A promise counts when it names a time, or every "I must" would cost a long question. */
export function maySpeakOfReminders(text: string): boolean {
  if (wishes.test(text) || inOtherScripts.test(text)) return true
  return (commitmentLike20(text) || urges.test(text)) && timeIn(text) !== null
}
