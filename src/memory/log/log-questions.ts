import { timeSays } from '#core/when'
import { namesPressure } from '#memory/log/blood-pressure'
import { doneOnce } from '#memory/log/done-once'
import { isOfMetric, type LifeQuestion } from '#memory/log/life-answers'
import { type LifeEntry, lifeLog98List } from '#memory/log/life-log'
import { sharedNumbers, sharedWords, speaksOf } from '#memory/log/life-sums'
import { withMeasure } from '#memory/log/log-as-written'
import { logOrder, longest, night, today } from '#memory/log/log-words'
import { beside, wordsFor } from '#memory/notes/rest-of-sentence'
import { type Amount, amountsIn, namesUnit, numberWords, unitNamed } from '#rules/records/amounts'
import { measureOf, metricNamed, moneyMeasures } from '#rules/records/measures'
import { kindsOfIncome } from '#rules/records/money-words'
import { withoutDaysBetween } from '#rules/time/days-between'
import { isWithin, periodIn, saysSince, withoutPeriods } from '#rules/time/periods'
import { isQuestion } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import { saying, sayingOf, signsOf } from '#wishes/patterns'
import { meansSomebody } from '#wishes/pointing'
import { is, isFiller, type Piece, said } from '#wishes/said'

/** "How far did I run this week?", "And last week?": what is asked of the log, and needs no model to be understood. */

export const asksHowMuch: RegExp = saying('asksOfLog')
/** Spanish and Italian put who did it into the verb, Chinese and Japanese leave it out. */
const ofMe = new RegExp(
  `(?<!\\p{L})(?:${sayingOf('ofMe')})(?!\\p{L})|\\p{L}(?:é|í|ei)(?!\\p{L})|[\\p{Script=Han}\\p{Script=Hiragana}]`,
  'iu',
)
const ofAdvice = saying('advice')

/** Only what the user did is in the log. Other relatives are missed there by name, but "son" is a little word of Spanish. */
const ofOthers = saying('ofSomebody')

/** "Delete what I spent on Monday" */
const isOtherOrder = (text: string) =>
  (['take', 'stop', 'keep', 'count'] as const).some((mark) => said(text).pieces[0]?.marks.has(mark))

/** Answered from what is stored, however sure a model may be of a number. */
export function logQuestion(message: string, spoken: string = message): LifeQuestion | null {
  const text = message.replaceAll('’', "'")
  if (text.length > longest || !asksHowMuch.test(text) || !ofMe.test(text) || ofAdvice.test(text)) return null
  // "I spent 20 dollars, how much is that in euros?" tells the sum itself.
  if (isOtherOrder(text) || ofOthers.test(text) || amountsIn(text).some(({ of }) => of === 'money')) return null
  // "How much did I earn yesterday, and how much did I spend?", "… and is that more than last week?": the first would be all of the answer.
  if (clausesOf(text).filter((one) => asksHowMuch.test(one) || isQuestion(one)).length > 1) return null
  const metric = metricNamed(text)
  if (isHalf(text, metric)) return null
  const period = periodIn(metric === 'sleep' && night.test(text) ? 'today' : text, today(), timeSays(spoken))
  const about = aboutOf(withoutLeftOut(text, metric), metric)
  // "How much have I spent on him?" Who has read the talk knows.
  if (meansSomebody(about)) return null
  const entries = lifeLog98List()
  const kept = entries.filter((entry) => {
    if (entry.kind === 'budget') return metric === 'budget'
    return metric ? isOfMetric(entry.metric, metric) : speaksOf(entry.metric, about)
  })
  // "How many tests did I run?" is about no running, unless the log speaks of tests.
  const isKnown = kept.some(({ note, of = '' }) => speaksOf(`${note} ${of}`, about))
  const isOther = about !== '' && metric !== 'budget' && metric !== '' && !isKnown
  if (isOther || (kept.length === 0 && !(metric && period))) return null
  const meant = metric === 'budget' && !isKnown ? purposeIn(text, about) : about
  // "Over the holidays" and "since then" say when, and only who has read the talk knows which days these were.
  if (!period && (about !== meant || saysSince(text))) return null
  return { metric, about: meant, period, ...leftOutIn(text, metric), ...howOf(text) }
}

/** "What did I take and spend today" asks for two things, of which only a model knows the other one. */
function isHalf(text: string, metric: string): boolean {
  const { pieces } = said(text)
  const isCounted = (piece?: Piece) => piece !== undefined && metric !== '' && metricNamed(piece.text) === metric
  const isOther = (piece?: Piece) =>
    piece !== undefined && /\p{L}{3}/u.test(piece.text) && metricNamed(piece.text) === '' && !isFiller(piece.text)
  return pieces.some((piece, at) => {
    const [before, behind] = [pieces[at - 1], pieces[at + 1]]
    return is(piece, 'and') && ((isCounted(before) && isOther(behind)) || (isOther(before) && isCounted(behind)))
  })
}

/** "Days without smoking" are called so: only of what has a measure a part can be left out. */
const withoutLeftOut = (text: string, metric: string): string => (metric ? text.replace(leavesOut, ' ') : text)

/** "Without the order", "außer Diesel": that would else be all that is counted. */
function leftOutIn(text: string, metric: string): Pick<LifeQuestion, 'leftOut'> {
  const { lead = '', rest = '' } = leavesOut.exec(text)?.groups ?? {}
  const about = metric && aboutOf(rest, metric)
  return about ? { leftOut: { about, said: `${lead} ${about}` } } : {}
}
const leavesOut = new RegExp(`(?<!\\p{L})(?<lead>${sayingOf('leavesOut')})\\s+(?<rest>\\p{L}[^,;.?!]*)`, 'iu')

/** "Cheapest lunch?", of somebody who writes down their lunches: whether they mean those, or today's menus, a model knows. */
export function mayBeLogged(text: string): boolean {
  const about = howOf(text) ? aboutOf(text, metricNamed(text)) : ''
  const words = about.split(' ').length
  return about !== '' && lifeLog98List().filter(({ note }) => sharedWords(about, note) === words).length > 1
}

/** "On food" says what for, and "be gentle" and "ugh" don't. */
function purposeIn(text: string, about: string): string {
  const [first = ''] = about.split(' ')
  const at = first ? text.indexOf(first) : -1
  return at > 0 && isFor.test(text.slice(0, at)) ? about : ''
}
const isFor = new RegExp(
  `(?<!\\p{L})(?:${sayingOf('spentOn', 'spentAt')})\\s+(?:(?:${sayingOf('theOrMy')})\\s+)?$`,
  'iu',
)

/** "Spending in the last 7 days" has nothing to write down, and "82 kg" has it for who has said "I weigh 82 kg". */
export function isSum(written: string, message: string = ''): boolean {
  if (logQuestion(written) !== null || (isQuestion(message) && entryOfNumber(written)) || asksForCosts(written))
    return true
  // "What did rooms 1 and 3 bring in?", written as "income from rooms 1 and 3"
  if (isQuestion(message) && mayNameSum(written)) return true
  // "Spent between Dec 1 and Dec 9" tells of no 1 and 9 dollars.
  const rest = withoutDaysBetween(written)
  return (
    logOrder(withMeasure(withoutStretch(rest), message), '', true) === null &&
    doneOnce(rest, message) === null &&
    !(amountsIn(rest).length > 0 && message !== written && logOrder(message) !== null)
  )
}

/** "Income from rooms 1 and 3": whether 4 were earned or room 4 has brought something in, only the message tells. */
export const mayNameSum = (written: string): boolean =>
  kindsOfIncome.test(written) && amountsIn(written).every(isOfName)
const isOfName = ({ value, unit }: Amount) => !unit && Number.isInteger(value) && value < 100

/** "What was hive 5?": the number belongs to the name of what was weighed, and is nothing to be written down. */
function entryOfNumber(written: string): LifeEntry | undefined {
  const words = written.match(/[\p{L}\d]+/gu) ?? []
  const isSo = (entry: LifeEntry) => {
    const name = [entry.of, entry.kind === 'health' && entry.metric, entry.note].filter(Boolean).join(' ')
    return (
      sharedNumbers(written, name) > 0 && words.every((word) => sharedWords(word, name) + sharedNumbers(word, name))
    )
  }
  return lifeLog98List().findLast(isSo)
}

const stretch = new RegExp(
  `(?:(\\d+)\\s?|(?<!\\p{L})(\\p{L}+)\\s)(?:(?:${sayingOf('spans')})(?!\\p{L})|${signsOf('spans')})`,
  'giu',
)
/** "Last 7 days", "last three days" */
const withoutStretch = (text: string): string =>
  text.replace(stretch, (whole: string, digits = '', word = '') =>
    digits || (numberWords.get(word.toLowerCase()) ?? 0) > 1 ? ' ' : whole,
  )

/**
 * "Spending last week", as a model has written it for "And last week?": the message alone says too little. What nobody has logged by
 * that name may be what money was spent on.
 */
export function questionAsWritten(written: string, message: string, spoken: string = message): LifeQuestion {
  const numbered = entryOfNumber(written)
  if (numbered) {
    const metric = numbered.kind === 'budget' ? 'budget' : measureOf(numbered.metric) ? numbered.metric : ''
    return { metric, about: written, period: periodIn(message, today(), timeSays(spoken)), ...howOf(message) }
  }
  const named = measureKept(written)
  const about = aboutOf(withoutLeftOut(written, named).replace(ofCosts, ' '), named)
  const ofMoney = named ? '' : moneySpokenOf(about)
  const [period = null] = [written, message].flatMap((text) => periodIn(text, today(), timeSays(spoken)) ?? [])
  const unit = !named && !ofMoney && unitNamed(written)
  const both = `${written}; ${message}`
  const more = { ...(unit && { unit }), ...leftOutIn(both, named), ...howOf(both) }
  return { metric: named || ofMoney, about, period, ...more }
}

const ofCosts = saying('costsOf')
/** "Costs of the boat" has no number that could be written down. */
export const asksForCosts = (written: string): boolean => ofCosts.test(written) && amountsIn(written).length === 0

/** "My blood pressure and sugar in May" wants both. Of "spent on bikes and running shoes", money alone was meant. */
export function questionsIn(question: LifeQuestion, text: string, message = text): LifeQuestion[] {
  const named = text.split(inBetween).map(measureKept)
  const measures = [...new Set(named)]
  const ofMoney = measures.filter((metric) => moneyMeasures.includes(metric))
  const isEach = measures.length > 1 && !measures.includes('') && [0, measures.length].includes(ofMoney.length)
  return isEach
    ? measures.map((metric) => ({ ...question, metric, about: '' }))
    : onFoot(question, `${text} ${message}`)
}

/** "Wie weit bin ich gelaufen?" is said of walks as well. */
function onFoot(question: LifeQuestion, text: string): LifeQuestion[] {
  if (question.metric !== 'run' || !walkedOrRun.test(text)) return [question]
  const isKept = (metric: string) =>
    lifeLog98List().some(
      (entry) => entry.kind === 'health' && isOfMetric(entry.metric, metric) && isWithin(entry.date, question.period),
    )
  const kept = ['run', 'walk'].filter(isKept)
  return kept.length > 0 ? kept.map((metric) => ({ ...question, metric })) : [question]
}
const walkedOrRun = /(?<!\p{L})(?:ge)?(?:laufen|lief)(?!\p{L})/iu

/** “Bp” and “tension” may be anything, until the log holds a blood pressure. */
function measureKept(text: string): string {
  // "Kosten für das Rad" speaks of no cycling.
  if (ofCosts.test(text)) return 'budget'
  const isKept = lifeLog98List().some((entry) => entry.kind === 'health' && entry.metric === 'pressure')
  return metricNamed(text) || (isKept && namesPressure(text) ? 'pressure' : '')
}
const inBetween = new RegExp(`[,;]\\s+|\\s(?:${sayingOf('and')})\\s|${signsOf('and')}`, 'iu')

/** "Petrol" is what was spent on it, and "recettes du café" what has come in: as the entry that most of the words speak of. */
function moneySpokenOf(about: string): string {
  const words = Math.max(1, about.split(' ').length)
  const [most] = lifeLog98List()
    .flatMap((entry) => {
      const metric = entry.kind === 'budget' ? 'budget' : entry.metric
      const weight = moneyMeasures.includes(metric) ? sharedWords(about, entry.note) : 0
      // "Tyler wet the bed" speaks of no shoes for Tyler.
      return 2 * weight >= words ? { metric, weight } : []
    })
    .toSorted((one, other) => other.weight - one.weight)
  return most?.metric ?? ''
}

const howOf = (text: string) => {
  const how = hows.find(([, words]) => words.test(text))?.[0]
  return how && { how }
}
const hows = [
  ['most', saying('most')],
  ['least', saying('least')],
  ['average', saying('average')],
] as const

const asked = new RegExp(`^(?:${sayingOf('most', 'least', 'average', 'besideQuestion')})$`, 'iu')

const howSaid = new RegExp(`(?<!\\p{L})(?:${sayingOf('most', 'least', 'average')})(?!\\p{L})`, 'giu')

/** The words that say what it is about, and not when or how much. */
function aboutOf(text: string, metric: string): string {
  let bare = withoutPeriods(text.replace(asksHowMuch, ' ').replace(howSaid, ' '))
  for (const words of wordsFor(metric)) bare = bare.replace(new RegExp(words.source, 'gi'), ' ')
  return (bare.match(/[\p{L}\p{M}'-]{3,}/gu) ?? [])
    .filter(
      (word) =>
        !beside.test(word) &&
        !isFiller(word) &&
        !asked.test(word) &&
        !namesUnit(word) &&
        !/[\p{Script=Han}\p{Script=Hiragana}]/u.test(word),
    )
    .join(' ')
}
