import { commitmentLike20 } from '#builder/conversation'
import { resolveChat103 } from '#chats/search-for-models'
import type { Chat } from '#core/records'
import { timeOfAsking } from '#core/running'
import { state } from '#core/state'
import { whenOf } from '#core/when'
import { userZone } from '#core/zone'
import { notify20 } from '#kit/notices'
import { offerUndo } from '#kit/undo'
import { askedHours } from '#rules/asks/asked-hours'
import { hourElsewhere, ruleFromElsewhere } from '#rules/asks/hour-elsewhere'
import {
  argumentsFor,
  isHour,
  isRelative,
  laterHour,
  namesSeconds,
  saysMoreOfTime,
  timeIn,
  timerTime,
  timesIn,
  wholeTime,
} from '#rules/asks/reminder-asks'
import { isForeign } from '#rules/language/languages'
import { anyOf } from '#rules/phrases'
import { recordOf } from '#rules/record'
import { begunLarge, cut, safely, textOf } from '#rules/text'
import { addDays, dayText, partsIn, twoDigits } from '#rules/time/calendar'
import { clarifyTime, parseDateExpression, sanitiseReminderText } from '#rules/time/dates'
import {
  nextFire,
  type RuleArguments,
  ruleFromArgs,
  rulesFromArgs,
  type ScheduleRule,
  type StoredRule,
  slowed,
  validateQuietHours106,
} from '#rules/time/schedule'
import type { SpokenTime } from '#rules/time/spoken-time'
import { parts } from '#rules/time/time-words'
import { replacedBy } from '#schedule/correct-last-reminder'
import { shortestQuiet } from '#schedule/idle-times'
import { isPushOn } from '#schedule/push'
import { offerPush } from '#schedule/push-offer'
import { keepReminders } from '#schedule/reminders'
import type { Reminder, ReminderExtra } from '#schedule/reminders-here'
import { scheduleSays } from '#schedule/says'
import { dropTask, taskOfCopy, wayBack } from '#schedule/tasks'
import { type Asked, nameOfOrder } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { offer, refuseInTemporary } from '#understand/branches/which-record'
import { says } from '#wishes/said'
import type { Order } from '#wishes/wish'

type Kind = 'task' | 'commitment' | 'reminder'

/** Sets a reminder, or takes up a promise. A time that can't be pinned down is asked for, never guessed. */
export async function setReminder(asked: Asked): Promise<Dispatch> {
  const { chat, text, said, understanding } = asked
  const tell = scheduleSays(said)
  const refused = await refuseInTemporary(asked, 'create', [])
  if (refused) return refused
  const fact = timesIn(text).length === 0 && factIn(text)
  if (fact) {
    const { tendMemory } = await import('#understand/branches/memory')
    return tendMemory({ ...asked, understanding: { ...understanding, memory: { action: 'remember', what: fact } } })
  }
  const { kind: how = 'say', args } = understanding.schedule ?? {}
  const given = recordOf(args)
  if (given.pageUrl) return (await import('#understand/branches/watch-page')).watchPage(asked)
  const words = sanitiseReminderText(understanding.schedule?.text ?? (understanding.what_user_wants || text)).text
  if (!words && Object.keys(given).length > 0) {
    const rules = readRules(given as RuleArguments)
    return rules?.some(isOver)
      ? say(chat, tell('passed'))
      : say(chat, tell('ofWhat'), { untold: given as RuleArguments })
  }
  const reminder = words || 'something you asked about.'
  const kind: Kind = how === 'task' ? 'task' : commitmentLike20(text) ? 'commitment' : 'reminder'
  const former = kind === 'reminder' ? replacedBy(reminder, text, chat) : undefined
  const keepsTime = former?.rule && !timeFields.some((name) => given[name])
  const ownRules = keepsTime ? [former.rule!] : await rulesFor(asked, kind, reminder)
  if ('handled' in ownRules) return ownRules
  const elsewhere = keepsTime ? null : await byOtherClock(text, ownRules)
  if (elsewhere && !elsewhere.rules)
    return say(chat, tell('elsewhere', { place: elsewhere.place }), { untimed: reminder })
  const rules = elsewhere?.rules ?? ownRules
  const place = placeOf(chat, textOf(given.deliverChat).trim(), said)
  if (typeof place === 'string') return say(chat, place)
  const extra: ReminderExtra = { chatId: place.chat.id, ...extrasOf(given) }
  // A model may order two alarms for one message: each is another one.
  const ownTime = understanding.timeFromWords ? '' : ` ${reminder} ${JSON.stringify(given)}`
  const saved = await keepReminders(
    (rules.length > 0 ? rules : [null]).map((rule) => ({
      ...{ text: reminder, chatId: place.chat.id, extra, rule, kind },
      askedBy: nameOfOrder(asked, ownTime),
      isOrdered: true as const,
    })),
    kind === 'commitment' ? kind : how,
  )
  const { localId } = saved[0]!
  const isOnServer = saved.every((one) => one.isOnServer)
  if (!saved.every(({ isKept }) => isKept)) return say(chat, tell('noRoom'))
  // A second one is planned for nobody, and what was there before the message isn't to be taken back with it.
  const isKeptAs = (one?: Reminder) => saved.some((other) => other.localId === one?.localId)
  const isThere = saved.every((one) => one.isThere) && (!former || isKeptAs(former))
  if (isThere)
    return say(chat, tell('there', { when: whenOf(rules, said), text: ended(reminder) }), { reminderId: localId })
  if (asked.generation) asked.generation.remindersSet = [...(asked.generation.remindersSet ?? []), localId]
  const goBack = former && !isKeptAs(former) ? await putInPlaceOf(former, localId) : null
  if (goBack === false) return say(chat, tell('away', { now: 'same', title: former!.text }))
  offerToTakeBack(localId, reminder, said, goBack)
  const isTimed = !rules.some(isEvent)
  const line = lines[kind]({
    said,
    rings: rings.test(text),
    when: [whenOf(rules, said), elsewhere && `(${elsewhere.place}: ${elsewhere.hour})`].filter(Boolean).join(' '),
    text: reminder,
    place: place.name,
    extra,
    isOnServer,
    isTimed,
    isAnew: former !== undefined,
    laterHour:
      understanding.timeFromWords && rules.length === 1 && rules[0]!.kind === 'once'
        ? laterHour(text, reminder, Date.now(), userZone())
        : '',
  })
  const answer = await say(chat, line, { reminderId: localId })
  if (!isOnServer) notify20('fail', tell('onDeviceAlone'))
  else if (isTimed) offerPush(said)
  return answer
}

/** "Denk dran, dass ich keinen Knoblauch vertrage" tells something for good, and nobody wants to be reminded of it. */
function factIn(text: string): string | null {
  const what = toKeep
    .exec(text)
    ?.groups?.what?.replace(/,\s*(?:nicht vergessen|don['’]t forget|no lo olvides|ok(?:ay)?|ja)\W*$/i, '')
  return what && !duty.test(what) ? what : null
}
const toKeep =
  /^(?:bitte |please |por favor,? )?(?:denk (?:bitte )?(?:dran|daran)|remember|don['’]t forget|vergiss nicht|recuerda|no olvides|n['’]oublie pas)[, ]+(?:dass|that|que|qu['’])\s*(?<what>(?:ich|i|i['’]m|mein\p{L}*|my|yo|mi|soy|je|j['’]|mon|ma)(?!\p{L}).+)$/iu
const duty =
  /(?<!\p{L})(?:muss|soll|sollte|will|have to|need to|must|should|want to|tengo que|debo|dois|faut)(?!\p{L})/iu

/** When it comes. Where that can't be kept to, the user has been asked or told. A promise needs no time. */
async function rulesFor(
  { chat, text, said, understanding: { schedule, timeFromWords } }: Asked,
  kind: Kind,
  reminder: string,
): Promise<StoredRule[] | Dispatch> {
  const given = recordOf(schedule?.args)
  const event = eventRule(given)
  if (event) return [event]
  const isRead = !timeFromWords && !isForeign(text)
  const isAlarm = says(text, 'alarm')
  const words = isRead ? (isAlarm ? timerTime(text) : text) : ''
  const since = timeOfAsking(chat)
  const wanted = timesOf(words, given, reminder, isAlarm, since)
  const times = wanted && slowed(wanted)
  const isMore = times !== wanted || saysMoreOfTime(words, reminder, Boolean(times?.at))
  const rules = times && readRules(times)?.map((rule) => dueNow(rule, since))
  if (kind === 'commitment') return rules ?? []
  const tell = scheduleSays(said)
  if (!times && kind === 'task') return say(chat, tell('whenEach', { text: reminder }))
  const { said: time, start, end } = timeIn(words || text) ?? {}
  const untimed = { untimed: reminder, ...(time?.every && { untimedEach: (words || text).slice(start, end) }) }
  if (!times && namesSeconds(text)) return say(chat, tell('noSeconds'), untimed)
  if (!times) return say(chat, tell(namesHourOfToday(text) ? 'passed' : 'when'), untimed)
  if (!rules) return say(chat, tell('when'), untimed)
  if (rules.some(isOver)) return say(chat, tell('passed'), untimed)
  if (!isMore) return rules
  const when = whenOf(rules, said)
  const label = tell('yesThen', { when })
  const order: Order = {
    intent: 'schedule_reminder',
    schedule: { kind: schedule?.kind ?? 'say', text: reminder, args: { ...times } },
    timeFromWords: true,
  }
  const yes = { label, text: label, order, isYes: true }
  return offer(chat, tell('nearest', { when }), [yes])
}

interface Elsewhere {
  place: string
  /** What the clock shows there. */
  hour: string
  /** By the user's clock. Null where nobody could tell it. */
  rules: StoredRule[] | null
}

/** "At 9 Tokyo time" is midnight in London. Null where the user's own clock is meant. */
async function byOtherClock(text: string, rules: readonly StoredRule[]): Promise<Elsewhere | null> {
  if (!hourElsewhere(text)) return null
  const spoken = timeIn(text)
  const clock = spoken?.said.clock
  const { at, time, between } = rules[0] ?? {}
  const [h = 0, mi = 0] = at ? [at.h, at.mi] : (time ?? '').split(':').map(Number)
  // A model may have reckoned it already.
  const isAsSaid = between
    ? String(between) === String(askedHours(text)?.between)
    : clock && h % 12 === clock.h % 12 && mi === clock.mi
  if (!isAsSaid) return null
  const there = await (await import('#tools/live/clock-there')).clockThere(text)
  if (!there) return null
  const { place, zone } = there
  const isOfHour = rules.length === 1 && spoken !== null && isHour(spoken)
  const here = rules.map((rule) => {
    const moved = zone && ruleFromElsewhere(rule as ScheduleRule, zone, userZone(), Date.now())
    // "At 9" is the next nine o'clock there, too.
    return moved && moved.kind === 'once' && isOfHour && isOver(moved)
      ? { ...moved, at: { ...moved.at, ...addDays(moved.at, 1) } }
      : moved
  })
  const hour = between?.join('–') ?? `${h}:${twoDigits(mi)}`
  return { place, hour, rules: here.every((rule) => rule) ? (here as StoredRule[]) : null }
}

/** Such a reminder would never come. */
export const isOver = (rule: StoredRule): boolean => rule.kind === 'once' && !nextFire(rule, Date.now(), userZone())

/** "In ten minutes" may have passed while the message waited for the connection: then it comes at once. */
function dueNow(rule: ScheduleRule, since: number): ScheduleRule {
  const zone = userZone()
  const { h, mi, ...day } = partsIn(Date.now() + 60_000, zone)
  const wasToCome = isOver(rule) && nextFire(rule, since, zone)
  return wasToCome ? ruleFromArgs({ at: `${dayText(day)} ${twoDigits(h)}:${twoDigits(mi)}` }) : rule
}

/** "Today at nine" is left without a time when that has been. */
const namesHourOfToday = (text: string) => timesIn(text).some(({ said }) => said.plusDays === 0 && said.clock)

/** The former one goes once the new one is there. False where the relay can't be told: then all stays as it was. */
async function putInPlaceOf({ localId }: Reminder, newId: string): Promise<(() => Promise<void>) | null | false> {
  const [old, added] = [taskOfCopy(localId), taskOfCopy(newId)]
  if (!old) return null
  const goBack = wayBack([old])
  if (await dropTask(old)) return goBack
  if (added) await dropTask(added)
  return false
}

function offerToTakeBack(localId: string, reminder: string, said: string, goBack?: (() => Promise<void>) | null): void {
  const tell = scheduleSays(said)
  const remove = async () => {
    const task = taskOfCopy(localId)
    if (task && !(await dropTask(task))) notify20('fail', tell('away', { now: 'same', title: reminder }))
    else await goBack?.()
  }
  const back = tell('unplanned', { title: reminder })
  offerUndo(tell('notice.planned', { title: cut(reminder, 60) }), remove, { back, said })
}

const isEvent = ({ kind }: StoredRule) => kind === 'startup' || kind === 'idle'

/** What comes at no hour, but when the app opens or the user has been quiet. */
function eventRule({ on, after_minutes }: Record<string, unknown>): StoredRule | null {
  if (on === 'startup') return { kind: 'startup' }
  return on === 'idle' ? { kind: 'idle', after_minutes: Math.max(shortestQuiet, Number(after_minutes) || 30) } : null
}

const timeFields = ['at', 'time', 'days', 'step', 'place', 'monthly_day', 'every_minutes', 'between'] as const

/**
 * What a model has written exactly is taken as written. The message is read where it gave no time, one that has passed, or
 * only an hour; and where it gave one moment for what is to come again and again.
 */
function timesOf(
  message: string,
  args: Record<string, unknown>,
  thing: string,
  isAlarm: boolean,
  now: number,
): RuleArguments | null {
  const zone = userZone()
  const given = Object.fromEntries(timeFields.flatMap((name) => (args[name] ? [[name, args[name]]] : [])))
  const isExact = [given.at ?? []].flat().every((at) => /^\d{4}-\d{2}-\d{2} \d{2}:\d{2}$/.test(textOf(at)))
  const said = isRelative(message) ? null : timeIn(message)
  const isLess = given.at && (said?.said.every || said?.said.everyMinutes)
  if (isExact && !isLess && Object.keys(given).length > 0 && isToCome(given)) return given
  const written = isExact ? null : wholeTime(textOf(given.at))
  const spoken = ofMorning(withHour(said, written) ?? written, isAlarm)
  const found = spoken && argumentsFor(spoken, thing, now, zone)
  const between = given.between ?? askedHours(message)?.between
  if (found) return { ...(found.every_minutes ? { between } : {}), ...found }
  if (given.at && !isExact) {
    const date = parseDateExpression(clarifyTime(given.at), now, zone)
    if (date) given.at = date
    else delete given.at
  }
  return Object.keys(given).length > 0 ? given : null
}

/** "18:00" says which six o'clock is meant, and the message on which day. */
function withHour(said: SpokenTime | null, written: SpokenTime | null): SpokenTime | null {
  const clock = written?.said.clock
  return said && clock && clock.h > 12 ? { ...said, said: { ...said.said, clock } } : said
}

function isToCome(given: RuleArguments): boolean {
  const rules = readRules(given)
  return rules !== null && !rules.some(isOver)
}

function ofMorning(time: SpokenTime | null, isAlarm: boolean): SpokenTime | null {
  if (!isAlarm || !time?.said.clock) return time
  return { ...time, said: { ...time.said, part: time.said.part ?? parts.morning } }
}

/** Null for what is no time. */
const readRules = (args: RuleArguments): ScheduleRule[] | null => safely(() => rulesFromArgs(args), null)

/** The chat in which it will be told, with its name when that is another one. A sentence asks which. */
function placeOf(chat: Chat, reference: string, said: string): { chat: Chat; name: string } | string {
  if (!reference) return { chat, name: '' }
  const found = resolveChat103(state.chats, reference)
  const tell = scheduleSays(said)
  if (found.error === 'not-found') return tell('noChat', { name: reference })
  if (found.error) {
    const titles = found.matches.map((id) => state.chats[id]?.title || id)
    return tell('whichChat', { name: reference, titles: titles.join(', ') })
  }
  return { chat: found.chat, name: found.chat === chat ? '' : found.chat.title || reference }
}

function extrasOf({ quietHours, speak }: Record<string, unknown>): ReminderExtra {
  const hours = textOf(quietHours).trim()
  return { ...(validateQuietHours106(hours) && { quietHours: hours }), ...(speak === true && { speak }) }
}

interface Said {
  /** What the user has said: the answer comes in the same language. */
  said: string
  /** Whoever sleeps hears no line in a chat. */
  rings: boolean
  when: string
  text: string
  /** The other chat in which it will be told. */
  place: string
  extra: ReminderExtra
  isOnServer: boolean
  /** It comes at an hour, and not when something happens. */
  isTimed: boolean
  /** In the place of one that was wrong. */
  isAnew: boolean
  /** The morning was taken, and this may have been meant. */
  laterHour: string
}

/** As the end of a sentence. */
export function ended(text: string): string {
  const stop = /\p{Script=Han}/u.test(text) ? '。' : '.'
  return begunLarge(text) + (/[.!?…。！？]$/.test(text) ? '' : stop)
}

const joined = (...sentences: (string | false | undefined)[]) => sentences.filter(Boolean).join(' ')

function promised({ said, when, text, place, isOnServer }: Said): string {
  const tell = scheduleSays(said)
  return joined(
    tell('onList', { text, when }),
    place && tell('place', { kind: 'commitment', chat: place }),
    !isOnServer && tell('hereAlone'),
  )
}

function planned({ said, when, text, place, extra, isOnServer, isTimed }: Said): string {
  const tell = scheduleSays(said)
  return joined(
    tell('planned', { when, text: ended(text) }),
    place && tell('place', { kind: 'task', chat: place }),
    quietHours(extra, said),
    isTimed && tell('whileOpen'),
    !isOnServer && tell('hereAlone'),
  )
}

function reminded({ said, rings, when, text, place, extra, isOnServer, isAnew, laterHour }: Said): string {
  const tell = scheduleSays(said)
  return joined(
    tell(isAnew ? 'moved' : 'reminded', { when, text: ended(text) }),
    place && tell('place', { kind: 'reminder', chat: place }),
    quietHours(extra, said),
    !isOnServer && tell('hereAlone'),
    laterHour && tell('evening', { hour: laterHour }),
    rings && !isPushOn() && tell('silent'),
  )
}

function quietHours({ quietHours: hours = '' }: ReminderExtra, said: string): string {
  const [from, to] = hours.split('-')
  return hours && scheduleSays(said)('quiet', { kind: 'reminder', from, to })
}

const lines: Readonly<Record<Kind, (said: Said) => string>> = {
  task: planned,
  commitment: promised,
  reminder: reminded,
}

const rings = anyOf(
  'wake me, wake me up, alarm, weck mich, wecke mich, wecken, wecker, despiértame, alarma, réveille-moi, réveil, 叫醒, 起床, 闹钟',
  'i',
)
