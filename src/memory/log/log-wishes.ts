import type { Goal } from '#core/records'
import { state } from '#core/state'
import { timeSays } from '#core/when'
import { entryCalled } from '#memory/entry-meant'
import { findRecords } from '#memory/find-record'
import { progressIn, tellsDeed } from '#memory/goals/goal-progress'
import { priceBehind } from '#memory/lists/list-at-hand'
import { countsAnother, doneOnce, tellsOnce, tellsOneHad } from '#memory/log/done-once'
import { isMeasured } from '#memory/log/latest-logged'
import { entryText, sharedWords } from '#memory/log/life-sums'
import { asksForCosts, asksHowMuch, isSum, logQuestion, mayNameSum } from '#memory/log/log-questions'
import { type LogOrder, logOrder, tellsMeasure, today } from '#memory/log/log-words'
import { loggedAgain, sumGoingOn } from '#memory/log/logged-again'
import { usualCurrency } from '#memory/log/own-money'
import { asPrice, tellsCost } from '#memory/log/prices-told'
import { timesIn } from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { amountsIn } from '#rules/records/amounts'
import { LIFE98_METRICS, metricNamed } from '#rules/records/measures'
import { alwaysPaid, earning, spending } from '#rules/records/money-words'
import { namesSecret } from '#rules/safety/told-secrets'
import { dayNamedIn, periodIn } from '#rules/time/periods'
import { isQuestion } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { is, isFiller, said, says } from '#wishes/said'
import type { Wish } from '#wishes/wish'

export const log: Wish = {
  name: 'log',
  // "Cooked the soup" counts nothing: whether it is to be kept as done once, the message says.
  // So it does whether "lamp 45" was paid.
  tellsAll: ({ what = '' }) => !mayNameSum(what) && logOrder(what, '', true)?.entries.every(isKnownKind) === true,
  quotes: () => ['what'],
  told: { what: 'done, earned or measured, as: spent 29 on a taxi, earned 80 for a bike; or what to sum up' },
  isCommon: true,
  // Small models like columns: “spent | 23.50 euros | pizza”.
  settles: (found) => (found.what ? { ...found, what: asPrice(found.what.replace(/\s*\|\s*/g, ' ')) } : found),
  isNear: (_, message) =>
    logOrder(message) !== null ||
    tellsCost(message) ||
    tellsMeasure(message) ||
    tellsOneHad(message) ||
    countsUnread(message),
  hint: (message) =>
    [
      (countsUnread(message) || (isUnlisted(message) && isQuestion(message))) &&
        'Begin with the English word for it: “spent”, “earned”, “saved”, “ran”, “slept”, “weight”, “blood sugar”, “blood pressure”. Go on in the words of the user.',
      dayNamedIn(message, today()) && 'What is to be logged for another day than today names it.',
      // Only a model knows that the user drives the taxi, and who "paid the rent".
      (isBareFigure(message) || tellsMoney(message)) &&
        'Say whether the user spent or earned it: “spent 86 on wood”, “earned 32 with a fare” or “40 squats”.',
      // Nor does anybody else know that they are in Turin this week.
      tellsBarePrice(message) && `An amount counts as ${usualCurrency(message)}, unless you name another currency.`,
    ]
      .filter(Boolean)
      .join(' '),
  signs: ['count', 'count amount', 'keep amount', 'amount did', 'asks did when', 'asks did time'],
  sure: ['count what', 'what count', '*'],
  // What is counted may be called by the model's own word, and its number was said.
  namesItself: () => true,
  isMeant: ({ what = '' }, message) =>
    isQuestion(message) ||
    isNumberOf(what, message) ||
    (tellsOnce(message) && doneOnce(what, message) !== null) ||
    (isSum(what) && says(message, 'asks', 'time', 'when')),
  // Of "maybe I should keep a diary again" there is nothing to sum up, and "and last week" goes on from what is counted. That "hoeveel km al" asks
  // something, no list knows.
  isPossible: ({ what = '' }, message) =>
    !isSum(what, message) ||
    isQuestion(message) ||
    // "Last week that was how much"
    asksHowMuch.test(message) ||
    asksForCosts(message) ||
    // “Petrol this week” is nothing but a question.
    periodIn(what, today(), timeSays(message)) !== null ||
    isUnlisted(message) ||
    metricNamed(what) !== '' ||
    isMeasured(what) ||
    isOfEntry(what, message),
  reads: ({ what = '' }) => isSum(what),
  isLeft: ({ what = '' }, part) => countsAnother(what, part),
  keeps: 'figures',
  // "Un café et un croissant": "un café" alone may as well be looked up.
  mayBeHalf: () => true,
  // "Got the canes, 23.75": they are paid, and no longer to be got.
  alsoSaidOf: (message) => ({ wish: 'list', text: message.replace(priceBehind, '') }),
  isHarmless: () => true,
  offer: 'Write it down',
  // "Is it smart to spend 400 on a bike" has a number, and nothing to write down.
  // "My brother spent 200 euros" is none of the user's, and "If I spent 5 a day, what would that be?" only supposes it.
  isStated: (_, clause) => tellsDeed(clause) && logOrder(clause) !== null,
  needsNoOrder: (_, clause, chat) => loggedAgain(clause, chat) !== null,
  isSure(found, clause, chat) {
    if (found.count === undefined && (sumGoingOn(clause, chat) ?? loggedAgain(clause, chat))) return true
    if (found.count === undefined) return !says(clause, 'every') && !ofAssistant.test(clause) && isOfLogAlone(clause)
    // "Torcode 3390, notier das" is a code to keep, and no figure of the day.
    if (namesSecret(clause)) return false
    // "My essay is due on the 24th, 2500 words. Track it": what has its day is no figure of this one.
    if (!tellsDeed(clause) && timesIn(clause).some(({ said }) => said.date)) return false
    const order = logOrder(clause)
    if (order && !clause.startsWith(found.count) && mayBeOtherwise(order, clause)) return false
    return order?.isOrdered === true && !isOfGoal(clause) && !isNoCount(found.what ?? '', order) && !isOnlyHour(clause)
  },
  order({ what: told = '' }, clause, chat) {
    const progress = progressIn(clause)
    // "I want to lose 5 kilos, make it a goal. I'm at 74.5 today": the figure that a model has logged is none of the goal's.
    const isOther = told !== '' && progress !== null && !isNumberOf(told, progress.goal104?.entry ?? '')
    if (progress && !isOther) return progress
    // The message itself says of what only together with the one before.
    const what = loggedAgain(clause, chat) ?? (told === '' || told === clause ? sumGoingOn(clause, chat) : null) ?? told
    return { intent: 'log_action', life98: { action: isSum(what, clause || what) ? 'sum' : 'log', text: what } }
  },
}

/** "Gave Lola her syrup" tells something new of her, and asks for no temperature of hers. */
function isOfEntry(what: string, message: string): boolean {
  const entry = entryCalled(what)
  const told = what.split(/\s+/).filter((word) => !isFiller(word) && sharedWords(word, message) > 0)
  return entry !== undefined && told.every((word) => sharedWords(word, entryText(entry)) > 0)
}

const isKnownKind = ({ kind, metric = '', unit }: LogOrder['entries'][number]): boolean =>
  kind === 'budget' || Boolean(unit) || LIFE98_METRICS.has(metric)

/** "Quoted 450 quid for the roof, note it", "the nanny's salary, 900", "Tom owes me 12": a model knows what became of the money. */
function mayBeOtherwise({ entries }: LogOrder, clause: string): boolean {
  const isOpen = ({ kind, metric = '', unit = '' }: LogOrder['entries'][number]) => {
    if (kind === 'budget') return !spending.test(clause) && !alwaysPaid.test(clause)
    if (metric === 'income') return !earning.test(clause)
    return !LIFE98_METRICS.has(metric) && /^[A-Z]{3}$/.test(unit)
  }
  return entries.some(isOpen)
}

const tellsBarePrice = (message: string): boolean =>
  (tellsCost(message) || logOrder(message)?.entries[0]?.kind === 'budget') &&
  amountsIn(message, true).every(({ of }) => of !== 'money')

/** "Fare to the airport, 32 euros", "room 3 paid 170" */
const tellsMoney = (message: string): boolean =>
  logOrder(message)?.entries.some(({ kind, metric }) => kind === 'budget' || metric === 'income') === true

/** "Wood 86" and "squats 40" look alike. */
function isBareFigure(message: string): boolean {
  const [only, ...others] = amountsIn(message)
  const isLast = only?.end === message.trim().length && /^\p{L}[\p{L} ]{1,30} \d+$/u.test(message.trim())
  return isLast && !only.unit && others.length === 0 && !metricNamed(message) && timesIn(message).length === 0
}

/** Ten kilometres may be progress of a goal too: then a model finds out which one. */
function isOfGoal(text: string): boolean {
  const open = state.goals104.list.filter(({ status }) => status === 'active')
  const measure = metricNamed(text)
  // Whoever wants to run a marathon may have run for it, but hasn't slept for it.
  const mayCount = (title: string) => {
    const aimed = metricNamed(title)
    return aimed && measure ? aimed === measure : says(title, 'did')
  }
  return open.some(({ title }) => findRecords([{ id: '', title }], text).length > 0 || mayCount(title))
}

/** "How far am I with the swimming?", of somebody who wants to swim 20 km and has told that goal of some of them: only a model knows which is meant. */
function isOfLogAlone(clause: string): boolean {
  const question = logQuestion(clause)
  const isCounted = ({ title, status, entries }: Goal) =>
    status === 'active' && entries.length > 0 && metricNamed(title) === question?.metric
  return question !== null && (question.period !== null || !question.metric || !state.goals104.list.some(isCounted))
}

/** "7 km run", for "just ran 7k" */
const isNumberOf = (what: string, message: string) => {
  const said = amountsIn(message).map(({ value }) => value)
  return amountsIn(what).some(({ value }) => said.includes(value))
}

/**
 * "Leo's size is 32, note it" and "parked on level 3, write it down" count nothing, where "30 push-ups" do, and "sowed the beans and planted 6
 * tomatoes, note that" tells a story: a model knows. Nor is "earth 18 ohm, insulation over 500 megohm, note it" an “ohm insulation” of 18.
 */
function isNoCount(what: string, { entries }: LogOrder): boolean {
  const isUnknown = (one: LogOrder['entries'][number]) => one.kind === 'health' && !LIFE98_METRICS.has(one.metric ?? '')
  if (entries.length > 1) return entries.some(isUnknown)
  const { kind, metric = '', unit } = entries[0] ?? {}
  // "That's 24 each, log it": of what, a model knows.
  const isOfBefore = /^that['’]?s(?!\p{L})/iu.test(what) || is(said(what).pieces[0], 'it', 'these')
  const isLong = !/^\d/.test(what) && metric.split(' ').length > mostInName
  const isStory = isLong || (!/^\d/.test(what) && isOfBefore)
  const isOfUnit = unit ? isLong : isStory || /\p{L}.*\s\d+\W*$/u.test(what)
  return kind === 'health' && !LIFE98_METRICS.has(metric) && isOfUnit
}
const mostInName = 4

/** "The sweep comes tomorrow at 8, note it": its only number is an hour. "Got up at 7" is measured by that. */
const isOnlyHour = (clause: string): boolean =>
  timesIn(clause).some(({ said }) => said.clock) && !metricNamed(clause) && !countsBesideHours(clause)

function countsBesideHours(text: string): boolean {
  const hours = timesIn(text).filter(({ said }) => said.clock)
  const rest = hours.reduceRight((left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`, text)
  return amountsIn(rest).length > 0
}

/** "Joris heeft betaald, 85 cash": no list knows that "verdiend" is income, and a sum of it would lack the 85. */
const countsUnread = (message: string): boolean => isUnlisted(message) && countsBesideHours(message)

/** "How much have I spent on you?" is no entry of the user's. */
const ofAssistant = saying('onYou')
