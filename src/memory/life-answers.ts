import { dayInWords } from '#memory/days'
import type { LifeEntry } from '#memory/life-log'
import { amountText, metricName, numberIn, speaksOf, sumsOf, unitOf } from '#memory/life-sums'
import { type LogReplies, logRepliesTo } from '#memory/log-replies'
import { measureOf, rounded } from '#rules/records/measures'
import type { Period } from '#rules/time/periods'

/** What is asked of the life log, answered from what is stored. */

export interface LifeQuestion {
  /** A key of the measures, "budget", or nothing for what has no measure. */
  metric: string
  /** Further words that tell what is meant, as in "on food". */
  about: string
  period: Period | null
  /** Not the sum, but the largest or the middle of them. */
  how?: 'most' | 'average'
}

const mostLines = 7

/** The answer, with the entries that it was counted from, in the language of what was `said`. */
export function answerFrom(
  entries: readonly LifeEntry[],
  { metric, about, period, how }: LifeQuestion,
  said = '',
): string {
  const words = logRepliesTo(said)
  const inTime = entries.filter(({ date }) => !period || (date >= period.from && date <= period.to))
  const when = period?.name ?? ''
  const name = metricName(metric || about, words)
  const all = inTime.filter((entry) => isMeant(entry, metric, about))
  const narrow = metric && about ? all.filter((entry) => speaksOf(entry.note, about)) : []
  const found = narrow.length > 0 ? narrow : all
  if (found.length === 0) return words.noneOf(name, when)
  if (how) return words.sum(name, when, how === 'most' ? mostOf(found, words) : averageOf(found, words))
  const lines = sumsOf(found, words).map(({ name, texts, count, isState }) => {
    const of = narrow.length > 0 ? ` (${about})` : ''
    const isOneDay = found[0]!.date === period?.from && found[0]!.date === period.to
    const day = isOneDay ? '' : words.on + dayInWords(found[0]!.date, words.language)
    // How something stands names its own day.
    const from = isState ? '' : count > 1 ? words.from(count) : day
    return words.sum(name + of, when, texts.join(words.and) + from)
  })
  const each = found.length > 1 ? found.slice(-mostLines).toReversed() : []
  const rows = each.map((entry) => {
    const amount = amountText(numberIn(entry), unitOf(entry), words)
    return `- ${dayInWords(entry.date, words.language)}: ${amount}${entry.note && ` — ${entry.note}`}`
  })
  const left = found.length - rows.length
  const more = rows.length > 0 && left > 0 ? [words.more(left)] : []
  const missing = metric === 'budget' && about && narrow.length === 0 ? [words.without(about)] : []
  return [...missing, ...lines, ...rows, ...more].join('\n')
}

/** Of those that are counted like the latest. */
function alikeOf(found: readonly LifeEntry[]): LifeEntry[] {
  const unit = unitOf(found.at(-1)!)
  return found.filter((entry) => unitOf(entry) === unit)
}

function mostOf(found: readonly LifeEntry[], words: LogReplies): string {
  const most = alikeOf(found).reduce((one, other) => (numberIn(other) > numberIn(one) ? other : one))
  return words.most(amountText(numberIn(most), unitOf(most), words), dayInWords(most.date, words.language))
}

function averageOf(found: readonly LifeEntry[], words: LogReplies): string {
  const alike = alikeOf(found)
  const sum = alike.reduce((total, entry) => total + numberIn(entry), 0)
  return words.average(amountText(rounded(sum / alike.length), unitOf(alike[0]!), words), alike.length)
}

function isMeant(entry: LifeEntry, metric: string, about: string): boolean {
  if (metric) return entry.kind === 'budget' ? metric === 'budget' : entry.metric === metric
  return entry.kind === 'health' && !measureOf(entry.metric) && speaksOf(entry.metric, about)
}
