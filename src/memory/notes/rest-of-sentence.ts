import { namesUnit, numberWords } from '#rules/records/amounts'
import { LIFE98_METRICS, metricNamed, moneyMeasures, type Reading } from '#rules/records/measures'
import { kindsOfIncome, spending } from '#rules/records/money-words'
import { latestDays } from '#rules/time/spoken-days'
import { once } from '#rules/worked-out-once'
import { sayingOf } from '#wishes/patterns'
import { isFiller, says } from '#wishes/said'

/** Little words that tell nothing of it. */
export const beside = new RegExp(`^(?:${sayingOf('besideCount')})$`, 'iu')
/** "Gisteren", in languages of which nothing else is known here */
const dayNames = once(() => new Set(latestDays().map(([name]) => name.toLowerCase())))
/** "In 52 minutes" tells more of it. */
const within = /^in$/i
const inBetween = /[了我的在去过今天昨共总計计是和花日はをがでに、。，；;：!！()"“”]|(?<!\d)[.,:]|[.,:](?!\d)/g

const ofWhich = new RegExp(`^\\s*(?:${sayingOf('of')})\\s`, 'iu')
const ofAmount = new RegExp(`\\s(?:${sayingOf('of')})\\s*$`, 'iu')
/** "37 euros d'essence" are for petrol. */
const ofThing = new RegExp(`^\\s*(?:(?:${sayingOf('of')})\\s|d'(?!une?\\s))`, 'iu')

/** What is left of the sentence tells more of it, as "along the river" does. */
export function restOf(text: string, readings: readonly Reading[], metric = readings[0]?.metric): string {
  const blank = (word: string) => ' '.repeat(word.length)
  let rest = text
  // "Café takings" tells more than "café".
  const idle = (word: string) => (kindsOfIncome.test(word) ? word : blank(word))
  for (const words of wordsFor(metric)) rest = rest.replace(new RegExp(words.source, 'gi'), idle)
  for (const { amount } of readings.toReversed()) {
    const after = rest.slice(amount.end).replace(metric === 'budget' ? ofThing : ofWhich, ' ')
    // "A tip of 10 from Ann"
    rest = `${rest.slice(0, amount.start).replace(ofAmount, ' ')} ${after}`
  }
  const kept = rest.replace(inBetween, ' ').split(/\s+/).filter(Boolean)
  // "Pocket money for Mia" is for somebody, though "mia" is a little word.
  const isName = (word: string) => word !== kept[0] && /^\p{Lu}\p{Ll}+$/u.test(word) && !says(word, 'when', 'time')
  const isAround = (word: string | undefined) =>
    word !== undefined &&
    (beside.test(word) || dayNames().has(word.toLowerCase()) || (isFiller(word) && !within.test(word) && !isName(word)))
  // "Dos" is "of the" in Portuguese, and "dos horas después de comer" a time.
  const isCounted = () => numberWords.has(kept[0]?.toLowerCase() ?? '') && namesUnit(kept[1] ?? '')
  while (isAround(kept[0]) && !isCounted()) kept.shift()
  while (isAround(kept.at(-1))) kept.pop()
  return kept.join(' ')
}

/** "Uber" and "sono" are little words elsewhere, and all that a model calls a ride and a night by. */
export function onlyWordOf(text: string, { amount }: Reading): string {
  const left = `${text.slice(0, amount.start)} ${text.slice(amount.end)}`.match(/[\p{L}\p{M}'-]{3,}/gu) ?? []
  const [only = '', ...others] = left.filter((word) => !beside.test(word) && !metricNamed(word))
  return others.length === 0 ? only : ''
}

/** Steps are walked, and of "spent 45 on shoes and saved 20" only the shoes tell what for. */
export function wordsFor(metric = ''): RegExp[] {
  if (moneyMeasures.includes(metric))
    return [spending, ...moneyMeasures.flatMap((key) => LIFE98_METRICS.get(key)?.words ?? [])]
  return [metric, metric === 'steps' && 'walk'].flatMap((key) => LIFE98_METRICS.get(key || '')?.words ?? [])
}
