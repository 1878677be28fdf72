import { userZone } from '#core/zone'
import { isAble } from '#models/abilities'
import { eventIn } from '#rules/asks/event-asks'
import { type SpokenReminder, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { begunLarge } from '#rules/text'
import type { SpokenTime } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { asksForWords, ofEvent, withExceptions } from '#schedule/reminder-said'
import { isOfBuild, rule } from '#schedule/rule-said'
import { create, more } from '#schedule/set-wishes'
import { movedAsWritten } from '#schedule/time-of-model'
import { saying, sayingOf } from '#wishes/patterns'
import { pointsBack } from '#wishes/pointing'
import { is, says, said as words } from '#wishes/said'
import { bareThing } from '#wishes/things'
import type { Found, Wish } from '#wishes/wish'

export const routine: Wish = {
  name: 'routine',
  brief: '',
  told: {
    time: 'when, as “every day 7:00”, “when I open the app” or “when a build is done”',
    what: 'what to find out, write or add each time',
  },
  more,
  keeps: 'deeds',
  offer: 'Do it each time',
  isThere: () => isAble('reminders'),
  signs: ['every words', 'every search', 'every show', 'every sky', 'every list'],
  sure: ['*'],
  isSure: (found, clause) => !listOfDay.test(clause) && (ofEvent(clause)?.kind === 'task' || routineOf(found) !== null),
  // Without a time that comes again, the user is asked for one.
  order(found, clause, chat) {
    const event = ofEvent(clause)
    if (event) return create(event, event.kind, {}, clause, chat)
    if (isOfBuild(found.time ?? '')) {
      return { intent: 'chat', own: { wish: rule.name, found: { event: found.time, what: found.what } } }
    }
    const text = bareThing(found.what)
    // "Every morning at 5:15", for which a model writes "every day 5:15"
    const time = found.time && movedAsWritten(found.time, clause)
    const order = routineOf({ ...found, ...(time && { time }) }) ?? { text, args: null }
    const duty = order.text.replace(toldToDo, '')
    return duty === order.text
      ? create(order, 'task', found, clause, chat)
      : create({ ...order, text: begunLarge(duty) }, 'say', found, clause, chat)
  },
}

/** "Add eggs to mondays list" is for the list of that day, and "on mondays list my tasks" comes each time: a model knows. */
const listOfDay = /(?<!\p{L})(?:to|on|onto|off|from)\s+\p{L}+days\s+(?:list|notes?)(?!\p{L})/iu

export const routineOf = (found: Found): SpokenReminder | null => withExceptions(found, routineIn)

/** "Tell me to feed the cat", "that the rent is due": the user sees to it, and the app has nothing to find out. */
export const toldToDo: RegExp = new RegExp(`^(?:\\S+ (?:you|tu) )?(?:${sayingOf('toldToDo')})\\s+`, 'iu')
/** There, what is to be done has no form of its own. */
const saidToDo = /^sage? (?:mir|uns)\s?,? (?:dass|ich soll)\s|^dime que\s/i

const comesAgain = ({ said }: SpokenTime): boolean => Boolean(said.every || said.everyMinutes)

function routineIn({ what = '', time = '' }: Found): SpokenReminder | null {
  const event = eventIn(time)
  if (event) return { text: bareThing(what), args: event.args }
  // "매일 7:00" is only read as a whole.
  const times = timesIn(time || what)
  const all = times.some(comesAgain) ? times : [wholeTime(time) ?? []].flat()
  const [only, ...others] = all.filter(comesAgain)
  // Six is an hour for news and weather, where a reminder means the evening.
  if (only?.said.clock?.h === 6) only.said.part ??= 9
  const args = only && others.length === 0 ? ruleArgumentsOf(only, Date.now(), userZone()) : null
  if (!args) return null
  if (time) return { text: bareThing(what), args }
  const text = bareThing(`${what.slice(0, only!.start)} ${what.slice(only!.end)}`.replace(/\s+/g, ' ').trim())
  const [first, second] = words(text).pieces.filter(({ marks }) => !marks.has('please') && !marks.has('end'))
  // "Write to Ann that I swim every Tuesday", "a story about a cat that comes home at 8 each evening": there it is told of.
  const before = what.slice(0, only!.start)
  // "Tell me that every Monday" only points to what was told.
  const holdsText = saying('itsText').test(before) && !pointsBack(text.split(' ').at(-1)!)
  // "Tell me what the weather is like every morning at 7" asks for it each time.
  const isAsked = is(first, 'tell') && is(second, 'asks') && only!.said.clock !== undefined
  if (/[:;]/.test(before) || (!isAsked && (holdsText || says(before, 'tells', 'about')))) return null
  // "What was the film where he forgets everything every day?" asks once, and "Thursdays at 7 is choir" not at all.
  const isOnce = first?.marks.has('asks') && (only!.start > 0 || first.marks.has('tells'))
  const isOfList = is(first, 'put', 'take') && says(text, 'list')
  // "Tuesdays at 7 is choir, always remind me an hour before" has the hour of the choir.
  if (says(text, 'remind') || saidToDo.test(text)) return null
  return !isOnce && (isOfList || asksForWords.some((mark) => first?.marks.has(mark))) ? { text, args } : null
}
