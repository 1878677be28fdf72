import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { momentOf, whenOf } from '#core/when'
import { userZone } from '#core/zone'
import { askAfterTalk, remembersTalk } from '#models/small-calls'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { isRelative, timesIn } from '#rules/asks/reminder-asks'
import { contentWords104, wordsShared } from '#rules/language/titles'
import { recordOf } from '#rules/record'
import { cut, oneLine, textOf } from '#rules/text'
import { clockText, hourText } from '#rules/time/calendar'
import type { SpokenTime } from '#rules/time/said-time'
import { isOnce } from '#rules/time/schedule'
import { spokenOf } from '#schedule/correct-last-reminder'
import { comesOn, dayOfList } from '#schedule/day-asked-for'
import { type Reminder, schedulerMirrorRead20 } from '#schedule/reminders-here'
import type { Asked } from '#talk/given-to-branches'
import type { Dispatch } from '#talk/turn-record'
import { tendTasks } from '#understand/branches/tasks-and-routines'
import { folded, is, said, says } from '#wishes/said'

/**
 * "Dentist moved, it's 11:45 now", "Quatsch, der Monteur kommt Donnerstag": a small model often orders a second reminder for it, and the wrong
 * one would come as well. Whether the one that is there is meant, no list of words tells in every language, and nearly any model does.
 */
export async function moveInstead(asked: Asked): Promise<Dispatch | null> {
  const { chat, text, understanding, generation, fromUser } = asked
  const { schedule, reminderMeant, timeFromWords } = understanding
  const isOpen = fromUser && !timeFromWords && schedule?.kind === 'say' && !reminderMeant?.replaces
  // Other models know how to move one.
  if (!isOpen || !remembersTalk(chat) || says(text, 'remind', 'alarm', 'too', 'again') || isRelative(text)) return null
  const thing = schedule?.text ?? ''
  const at = textOf([recordOf(schedule?.args).at].flat()[0])
  const same = thereAlready(thing, at) ?? (says(text, 'changed', 'mend') ? nearlyThere(thing, at, chat) : undefined)
  // "And one for Saturday" names none, and "Dentist, 15:00" is to come before the dentist. "So 7:30 then" has its name from the model, which
  // takes the one that is there.
  const isOfLast = says(text, 'changed') && same !== undefined && same.localId === spokenOf(chat)?.localId
  const isNamed = isOfLast || wordsShared(thing, text) > 0 || folded(same?.text ?? '') === folded(thing)
  if (!isNamed || is(said(text).pieces[0], 'and') || timesIn(thing).some(({ said: { clock } }) => clock)) return null
  if (!same || generation.remindersSet?.includes(same.localId)) return null
  const isSeries = !isOnce(same.rule)
  const comes = isSeries ? whenOf(same.rule, '') : momentOf(same.nextTs!)
  const told = `The reminder “${cut(same.text!, 100)}” comes ${comes}.\nThe user says: “${cut(oneLine(text), 300)}”`
  const question = `${told}\n[Does the user say that this comes at another time now? If something else comes beside it, answer no.]`
  const ask = () => askAfterTalk(chat, question, 'Answer yes or no.', patience, generation.controller.signal)
  if (yesOrNo(await guard('Asking whether a reminder is to move', ask, '')) !== true || generation.stopped) return null
  // "It's 11:45 now" leaves the day, and "on Thursday" the hour: what was not said a model has made up.
  const [time, ...others] = timesIn(text)
  const when = time && others.length === 0 && !isSeries ? saidAs(time, text) : at
  if (!when) return null
  const reminderOrder = {
    wants: 'change' as const,
    task: same.localId,
    when,
    ...(isSeries && { isOneTime: true as const }),
  }
  return tendTasks({ ...asked, understanding: { ...understanding, intent: 'schedule_action', reminderOrder } })
}
const patience = 30_000

/** "17h" alone would be a span. */
function saidAs({ start, end, said: { clock, ...more } }: SpokenTime, text: string): string {
  const isHour = clock?.isExact && Object.keys(more).length === 0
  return isHour ? hourText(clock) : text.slice(start, end).replace(/(?<=\d)h$/i, ':00')
}

/**
 * "The peonies are put off till Friday", of "The nursery brings the peonies", and "actually her flight is at ten now", right after "Fetch my sister"
 * of the same day: one word of the name has to do, or none.
 */
function nearlyThere(thing: string, at: string, chat: Chat): Reminder | undefined {
  const isAhead = ({ rule, nextTs, done, delivered }: Reminder) =>
    isOnce(rule) && nextTs && nextTs > Date.now() && !done && !delivered
  const ahead = schedulerMirrorRead20().filter(isAhead)
  const [one, ...others] = ahead.filter(({ text = '' }) => wordsShared(thing, text) > 0)
  if (one) return others.length === 0 ? one : undefined
  const last = spokenOf(chat)
  const isOfDay = last?.nextTs && clockText(last.nextTs, userZone()).slice(0, 10) === at.slice(0, 10)
  return isOfDay ? ahead.find(({ localId }) => localId === last.localId) : undefined
}

/** The only one that is called so. "Heizungsmonteur kommt" is that of "Monteur". Of a series, the time of that day may be meant. */
function thereAlready(thing: string, at: string): Reminder | undefined {
  const words = [...contentWords104(thing)]
  const day = at ? dayOfList(at.slice(0, 10)) : null
  const isSame = ({ text = '', rule, nextTs, done, delivered }: Reminder) => {
    const there = [...contentWords104(text)]
    const isIn = (word: string) => there.some((one) => one === word || (word.length > 4 && one.endsWith(word)))
    const mayMove = isOnce(rule) || (day !== null && comesOn(day, rule) !== null)
    return mayMove && nextTs && nextTs > Date.now() && !done && !delivered && words.every(isIn)
  }
  const [one, ...others] = words.length > 0 ? schedulerMirrorRead20().filter(isSame) : []
  return others.length === 0 ? one : undefined
}
