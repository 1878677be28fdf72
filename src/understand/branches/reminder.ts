import { resolveChat103 } from '#chats/told-of-other-chats'
import type { Chat } from '#core/records'
import { timeOfAsking } from '#core/running'
import { state } from '#core/state'
import { whenOf, whenOrdered } from '#core/when'
import { userZone } from '#core/zone'
import { notify20 } from '#kit/notices'
import { noteUndone, offerUndo } from '#kit/undo'
import { ruleFromElsewhere } from '#rules/asks/hour-elsewhere'
import { hash76 } from '#rules/hash'
import { recordOf } from '#rules/record'
import { sitesIn } from '#rules/safety/reach'
import { begunLarge, shortenTitle, textOf, withoutMarks } from '#rules/text'
import { addDays, clockText, twoDigits } from '#rules/time/calendar'
import {
  isOnce,
  nextFire,
  type RuleArguments,
  ruleFromArgs,
  type ScheduleRule,
  type StoredRule,
  validateQuietHours106,
} from '#rules/time/schedule'
import { sanitiseReminderText } from '#rules/time/times-of-models'
import { comesAnew } from '#schedule/correct-last-reminder'
import { leaveWaiting } from '#schedule/due-banner'
import { shortestQuiet } from '#schedule/idle-times'
import { isPushOn } from '#schedule/push'
import { offerPush } from '#schedule/push-offer'
import { hourOf, isOver, type ReminderMeant, readRules, timeFields, wakes } from '#schedule/reminder-meant'
import { keepReminders } from '#schedule/reminders'
import { idOf, type Reminder, type ReminderExtra, reminderNamed, waitingAbove } from '#schedule/reminders-here'
import { scheduleSays } from '#schedule/says'
import { dropTask, finishTask, taskOfCopy, wayBack } from '#schedule/tasks'
import { argumentsOf } from '#schedule/time-of-model'
import { type Asked, nameOfOrder } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { momentBeforeEvent } from '#understand/branches/before-calendar-event'
import { isOwnWish } from '#understand/branches/own-wish'
import { offer, refuseInTemporary } from '#understand/branches/which-record'
import { dayBeforeTold } from '#understand/days-told'
import { askFor } from '#understand/lacks'
import { isOfPaste, withPlace } from '#understand/place-read'
import { understandSays } from '#understand/says'
import { timeInPlainWords } from '#understand/time-in-plain-words'
import { askedBefore } from '#understand/told-before'
import { is, said, says } from '#wishes/said'
import type { Order } from '#wishes/wish'

type Kind = 'task' | 'commitment' | 'reminder'

/** Sets a reminder, or takes up a promise. A time that can't be pinned down is asked for, never guessed. */
export async function setReminder(asked: Asked): Promise<Dispatch> {
  const refused = await refuseInTemporary(asked, 'create', [])
  if (refused) return refused
  const plan = await planFor(asked)
  return 'handled' in plan ? plan : keepPlan(asked, plan)
}

interface Plan {
  kind: Kind
  text: string
  /** None for a promise without a time. */
  rules: StoredRule[]
  /** "(Tokyo: 9:00)", where the clock of another place was meant. */
  elsewhere?: string | undefined
  /** Where it will be told. */
  place: { chat: Chat; name: string }
  extra: ReminderExtra
  /** The one whose place it takes. */
  former?: Reminder | undefined
}

/** What was ordered, or what the user has been asked or told instead. */
async function planFor(asked: Asked): Promise<Plan | Dispatch> {
  const { chat, said: heardIn, understanding } = asked
  const { schedule, reminderMeant: meant = {} } = understanding
  const isTask = schedule?.kind === 'task'
  const given = recordOf(schedule?.args)
  // It would be done without anybody looking.
  if (isTask && !(await isOwnWish(asked, sitesIn(asked.text)[0], true))) return { handled: false }
  const words = wordsOf(asked, isTask)
  if (!words && Object.keys(given).length > 0) return askOfWhat(asked, given)
  const ordered = words || 'something you asked about.'
  const kind: Kind = isTask ? 'task' : meant.isPromise ? 'commitment' : 'reminder'
  const replaced = kind === 'reminder' ? reminderNamed(meant.replaces) : undefined
  const times = await timesFor(asked, kind, ordered, replaced)
  if ('handled' in times) return times
  const { rules, elsewhere, ofEvent } = times
  const text = ofEvent ? `${ordered.replace(/[.\s]+$/, '')}, ${ofEvent}` : ordered
  const place = placeOf(chat, textOf(given.deliverChat).trim(), heardIn)
  if (typeof place === 'string') return askFor(asked, place, 'schedule.args.deliverChat')
  const extra: ReminderExtra = { chatId: place.chat.id, ...extrasOf(given), ...oneSet(asked, text) }
  const former = replaced ?? (kind === 'reminder' ? comesAnew(ordered, rules, chat) : undefined)
  return { kind, text, rules, elsewhere, place, extra, former }
}

async function keepPlan(asked: Asked, plan: Plan): Promise<Dispatch> {
  const { chat, said: heardIn, understanding, generation } = asked
  const { kind, text, rules, place, extra, former } = plan
  const tell = scheduleSays(heardIn)
  const { kind: how = 'say', args } = understanding.schedule ?? {}
  // A model may order two alarms for one message: each is another one.
  const ownTime = understanding.timeFromWords ? '' : ` ${text} ${JSON.stringify(recordOf(args))}`
  const saved = await keepReminders(
    (rules.length > 0 ? rules : [null]).map((rule) => ({
      ...{ text, chatId: place.chat.id, extra, rule, kind },
      askedBy: nameOfOrder(asked, ownTime),
      isOrdered: true as const,
    })),
    kind === 'commitment' ? kind : how,
  )
  const { localId } = saved[0]!
  if (!saved.every(({ isKept }) => isKept)) return say(chat, tell('noRoom'))
  // A second one is planned for nobody, and what was there before the message isn't to be taken back with it.
  const isKeptAs = (one?: Reminder) => saved.some((other) => other.localId === one?.localId)
  if (saved.every((one) => one.isThere) && (!former || isKeptAs(former))) {
    // The words have ordered it before the model did, and the user has been told.
    if (saved.every((one) => generation?.remindersSet?.includes(one.localId))) return { handled: true }
    return say(chat, tell('there', { when: whenOf(rules, heardIn), text: ended(text) }), { reminderId: localId })
  }
  if (generation) generation.remindersSet = [...(generation.remindersSet ?? []), ...saved.map((one) => one.localId)]
  const goBack = former && !isKeptAs(former) ? await putInPlaceOf(former, localId) : null
  if (goBack === false) return say(chat, tell('away', { now: 'same', title: former!.text }))
  const waitsAgain = says(asked.text, 'again') ? await putOffAbove(chat, text) : null
  offerToTakeBack(localId, text, heardIn, goBack ?? waitsAgain)
  const isOnServer = saved.every((one) => one.isOnServer)
  return tellPlanned(asked, plan, localId, isOnServer)
}

async function tellPlanned(asked: Asked, plan: Plan, reminderId: string, isOnServer: boolean): Promise<Dispatch> {
  const { chat, said: heardIn, understanding } = asked
  const { kind, text, rules, elsewhere, place, extra, former } = plan
  const { isAlarm, laterHour = '' } = understanding.reminderMeant ?? {}
  const isTimed = !rules.some(isEvent)
  const line = lines[kind]({
    ...{ heardIn, text, place: place.name, extra, isOnServer, isTimed, laterHour },
    // What a good model has ordered is carried out without the words, and only they tell that it is an alarm.
    rings: isAlarm === true || wakes(understanding.what_user_wants, text),
    when: [whenOrdered(rules, heardIn), elsewhere].filter(Boolean).join(' '),
    isAnew: former !== undefined,
  })
  const answer = await say(chat, line, { reminderId })
  if (!isOnServer) notify20('fail', scheduleSays(heardIn)('onDeviceAlone'))
  else if (isTimed) offerPush(heardIn)
  return answer
}

/** What it is for: as this message has ordered it already, or with the place that a pasted text names. */
function wordsOf(asked: Asked, isTask: boolean): string {
  const { chat, text, said: heardIn, understanding, generation } = asked
  const read = !isTask && isOfPaste(asked) && !isForApp(text) ? understandSays(heardIn)('placePaste') : ''
  const ordered = sanitiseReminderText(understanding.schedule?.text ?? (understanding.what_user_wants || text)).text
  const told = withPlace(ordered, read)
  const words = (isTask && askedBefore(chat, told)) || told
  return (words && sameAmong(generation?.remindersSet ?? [], words)) || words
}

function askOfWhat({ chat, said: heardIn }: Asked, given: RuleArguments): Promise<Dispatch> {
  const tell = scheduleSays(heardIn)
  return readRules(given)?.some(isOver) ? say(chat, tell('passed')) : say(chat, tell('ofWhat'), { untold: given })
}

/** What one message wants at several hours is one thing, in however many orders a model writes it. */
function oneSet({ generation }: Asked, reminder: string): Pick<ReminderExtra, 'set'> {
  const ofMessage = generation?.messageId20
  return ofMessage ? { set: `set-${hash76(`${ofMessage} ${reminder}`)}` } : {}
}

interface Times {
  rules: StoredRule[]
  /** "(Tokyo: 9:00)", where the clock of another place was meant. */
  elsewhere?: string
  /** When that begins before which it comes. */
  ofEvent?: string
}

/** What stands in the place of a `former` one has its time, unless another was named. */
async function timesFor(asked: Asked, kind: Kind, reminder: string, former?: Reminder): Promise<Times | Dispatch> {
  const { chat, said: heardIn, understanding } = asked
  const given = recordOf(understanding.schedule?.args)
  if (former?.rule && !timeFields.some((name) => given[name])) return { rules: [former.rule] }
  const isOpen = kind === 'reminder' && !eventRule(given) && !timeFields.some((name) => given[name])
  const event = isOpen ? await momentBeforeEvent(asked.text) : undefined
  if (event) return { rules: [ruleFromArgs({ at: event.before })], ofEvent: event.hour }
  const told = isOpen ? dayBeforeTold(asked.text) : undefined
  const ofTold = told && ruleFromArgs({ at: told })
  if (ofTold && !isOver(ofTold)) return { rules: [ofTold] }
  const rules = await rulesFor(asked, kind, reminder)
  if ('handled' in rules) return rules
  const there = await byOtherClock(understanding.reminderMeant ?? {}, rules)
  if (!there) return { rules }
  return there.rules
    ? { rules: there.rules, elsewhere: `(${there.place}: ${there.hour})` }
    : say(chat, scheduleSays(heardIn)('elsewhere', { place: there.place }), { untimed: reminder })
}

/** "Remind me to pay" was copied for the app, while "Reminder: pay …" speaks to whoever reads it. */
const isForApp = (text: string): boolean =>
  said(text).pieces.some((piece) => is(piece, 'remind', 'alarm') && !is(piece, 'bell'))

/**
 * "Lo del dentista", which this message has just ordered as "dentista". What stands behind the first word that tells something may tell as much: "kiln on" and
 * "kiln off".
 */
function sameAmong(ids: readonly string[], text: string): string | undefined {
  const telling = (one = '') => {
    const pieces = said(one).pieces.filter((piece) => !is(piece, 'end', 'article'))
    const first = pieces.findIndex((piece) => !is(piece, 'little'))
    return first < 0
      ? ''
      : pieces
          .slice(first)
          .map((piece) => piece.text.toLowerCase())
          .join(' ')
  }
  const [words, texts] = [telling(text), ids.map((id) => reminderNamed(id)?.text)]
  return words ? texts.find((one) => telling(one) === words) : undefined
}

/** When it comes. Where that can't be kept to, the user has been asked or told. A promise needs no time. */
async function rulesFor(asked: Asked, kind: Kind, reminder: string): Promise<StoredRule[] | Dispatch> {
  const { chat, said: heardIn, understanding } = asked
  const { schedule, reminderMeant: meant = {} } = understanding
  const given = recordOf(schedule?.args)
  const event = eventRule(given)
  if (event) return [event]
  const since = timeOfAsking(chat)
  const isTimed = timeFields.some((name) => given[name])
  const read = isTimed ? readRules(given) : await rulesElsewhere(asked, reminder, meant.unread)
  const rules = read?.map((rule) => dueNow(rule, since))
  if (kind === 'commitment') return rules ?? []
  const tell = scheduleSays(heardIn)
  if (!isTimed && kind === 'task') return say(chat, tell('whenEach', { text: reminder }))
  const untimed = { untimed: reminder, ...(meant.each && { untimedEach: meant.each }) }
  if (!isTimed && meant.lacks === 'minutes') return say(chat, tell('noSeconds'), untimed)
  if (!isTimed && meant.lacks === 'future') return say(chat, tell('passed'), untimed)
  if (!rules) return say(chat, tell('when'), untimed)
  if (rules.some(isOver)) return say(chat, tell('passed'), untimed)
  if (!meant.isMore) return rules
  const when = whenOf(rules, heardIn)
  const label = tell('yesThen', { when })
  const order: Order = {
    intent: 'schedule_reminder',
    schedule: { kind: schedule?.kind ?? 'say', text: reminder, args: { ...given } },
    timeFromWords: true,
  }
  const yes = { label, text: label, order, isYes: true }
  return offer(chat, tell('nearest', { when }), [yes])
}

/** "Elke eerste zaterdag van de maand 10:00": a model that writes the time in a language of no list is asked for it in plain words. */
async function rulesElsewhere(asked: Asked, title: string, written = ''): Promise<ScheduleRule[] | null> {
  const plain = written && (await timeInPlainWords(asked, { title, nextTs: null }, written))
  const args = plain && argumentsOf(plain, title, '', Date.now())
  return args ? readRules(args) : null
}

interface Elsewhere {
  place: string
  /** What the clock shows there. */
  hour: string
  /** By the user's clock. Null where nobody could tell it. */
  rules: StoredRule[] | null
}

/** "At 9 Tokyo time" is midnight in London. Null where the user's own clock is meant. */
async function byOtherClock({ clock }: ReminderMeant, rules: readonly StoredRule[]): Promise<Elsewhere | null> {
  const there = clock && (await (await import('#tools/live/clock-there')).clockThere(clock.said))
  if (!there) return null
  const { place, zone } = there
  const { h, mi } = hourOf(rules[0])
  const here = rules.map((rule) => {
    const moved = zone && ruleFromElsewhere(rule as ScheduleRule, zone, userZone(), Date.now())
    // "At 9" is the next nine o'clock there, too.
    return moved && moved.kind === 'once' && clock.isOfHour && isOver(moved)
      ? { ...moved, at: { ...moved.at, ...addDays(moved.at, 1) } }
      : moved
  })
  const hour = rules[0]?.between?.join('–') ?? `${h}:${twoDigits(mi)}`
  return { place, hour, rules: here.every((rule) => rule) ? (here as StoredRule[]) : null }
}

/** "In ten minutes" may have passed while the message waited for the connection: then it comes at once. */
function dueNow(rule: ScheduleRule, since: number): ScheduleRule {
  const zone = userZone()
  const wasToCome = isOver(rule) && nextFire(rule, since, zone)
  return wasToCome ? ruleFromArgs({ at: clockText(Date.now() + 60_000, zone) }) : rule
}

/** The former one goes once the new one is there. False where the relay can't be told: then all stays as it was. */
async function putInPlaceOf({ localId }: Reminder, newId: string): Promise<(() => Promise<unknown>) | null | false> {
  const [old, added] = [taskOfCopy(localId), taskOfCopy(newId)]
  if (!old) return null
  const goBack = wayBack([old])
  if (await dropTask(old)) return goBack
  if (added) await dropTask(added)
  return false
}

/** "Again in ten minutes", of what waits above this chat: it doesn't stand there any longer. Gives the way back. */
async function putOffAbove(chat: Chat, reminder: string): Promise<(() => Promise<unknown>) | null> {
  const waits = waitingAbove(chat.id).findLast(({ text }) => text === reminder)
  const task = waits && taskOfCopy(waits.localId)
  const goBack = task && isOnce(waits.rule) ? wayBack([task]) : null
  if (!task || !(await finishTask(task))) return null
  leaveWaiting(idOf(waits))
  return goBack
}

function offerToTakeBack(
  localId: string,
  reminder: string,
  heardIn: string,
  goBack?: (() => Promise<unknown>) | null,
): void {
  const tell = scheduleSays(heardIn)
  const remove = async () => {
    const task = taskOfCopy(localId)
    const setAgain = task && !goBack ? wayBack([task]) : null
    if (task && !(await dropTask(task))) {
      notify20('fail', tell('away', { now: 'same', title: reminder }))
      return false
    }
    await goBack?.()
    if (!setAgain) return true
    noteUndone(tell('again', { title: reminder }), async () => {
      const newId = await setAgain()
      if (newId) offerToTakeBack(newId, reminder, heardIn)
    })
    return true
  }
  const back = tell('unplanned', { title: reminder })
  // Who had a say in it stands in the answer.
  const title = shortenTitle(withoutMarks(reminder.replace(/\s*\([^()]+\)$/, '')), 60)
  offerUndo(tell('notice.planned', { title }), remove, { back, said: heardIn, isPromised: true })
}

const isEvent = ({ kind }: StoredRule) => kind === 'startup' || kind === 'idle'

/** What comes at no hour, but when the app opens or the user has been quiet. */
function eventRule({ on, after_minutes }: Record<string, unknown>): StoredRule | null {
  if (on === 'startup') return { kind: 'startup' }
  return on === 'idle' ? { kind: 'idle', after_minutes: Math.max(shortestQuiet, Number(after_minutes) || 30) } : null
}

/** The chat in which it will be told, with its name when that is another one. A sentence asks which. */
export function placeOf(chat: Chat, reference: string, heardIn: string): { chat: Chat; name: string } | string {
  if (!reference) return { chat, name: '' }
  const found = resolveChat103(state.chats, reference)
  const tell = scheduleSays(heardIn)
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

interface Told {
  /** What the user has said: the answer comes in the same language. */
  heardIn: string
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
  const stop = /\p{Script=Han}|[ぁ-ヿ]/u.test(text) ? '。' : '.'
  return begunLarge(text) + (/[.!?…。！？]$/.test(text) ? '' : stop)
}

const joined = (...sentences: (string | false | undefined)[]) => sentences.filter(Boolean).join(' ')

function promised({ heardIn, when, text, place, isOnServer }: Told): string {
  const tell = scheduleSays(heardIn)
  return joined(
    tell('onList', { text, when }),
    place && tell('place', { kind: 'commitment', chat: place }),
    !isOnServer && tell('hereAlone'),
  )
}

function planned({ heardIn, when, text, place, extra, isOnServer, isTimed }: Told): string {
  const tell = scheduleSays(heardIn)
  return joined(
    tell('planned', { when, text: ended(text) }),
    place && tell('place', { kind: 'task', chat: place }),
    quietHours(extra, heardIn),
    isTimed && tell('whileOpen'),
    !isOnServer && tell('hereAlone'),
  )
}

function reminded({ heardIn, rings, when, text, place, extra, isOnServer, isAnew, laterHour }: Told): string {
  const tell = scheduleSays(heardIn)
  return joined(
    tell(isAnew ? 'moved' : 'reminded', { when, text: ended(text) }),
    place && tell('place', { kind: 'reminder', chat: place }),
    quietHours(extra, heardIn),
    !isOnServer && tell('hereAlone'),
    laterHour && tell('evening', { hour: laterHour }),
    rings && !isPushOn() && tell('silent'),
  )
}

function quietHours({ quietHours: hours = '' }: ReminderExtra, heardIn: string): string {
  const [from, to] = hours.split('-')
  return hours && scheduleSays(heardIn)('quiet', { kind: 'reminder', from, to })
}

const lines: Readonly<Record<Kind, (told: Told) => string>> = {
  task: planned,
  commitment: promised,
  reminder: reminded,
}
