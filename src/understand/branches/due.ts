import type { Chat } from '#core/records'
import { listener } from '#core/when'
import { validDay } from '#memory/log/days'
import { memorySays } from '#memory/says'
import { timesIn } from '#rules/asks/reminder-asks'
import { tellingOf } from '#rules/language/languages'
import { contentWords104, wordsShared } from '#rules/language/titles'
import { isSure } from '#understand/branches/which-record'
import { dayAheadIn, namesDay } from '#understand/days-ahead'
import { parseDuePhrase191 } from '#understand/due-dates'
import { saying } from '#wishes/patterns'
import { partsOf } from '#wishes/read'
import { says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

const asks = { goal: 'goal-timeframe191', task: 'task-due191' } as const

/**
 * The day that a message names. What it says in plain words counts first, since models reckon badly; a month alone
 * names no day, so the user is asked.
 */
export async function dueIn(
  chat: Chat,
  message: string,
  title: string,
  proposed: string | undefined,
  kind: keyof typeof asks,
): Promise<string> {
  const exact = validDay(proposed ?? '')
  if (exact && namesDay(message, exact)) return exact
  const ahead = dayAheadIn(withoutOthers(message, title, exact !== ''))
  // "The wedding is on the 12th, I need the dress before": that day is named, and is none by which to have it.
  if (exact && isShortlyBefore(exact, ahead.date) && saying('sooner').test(message)) return exact
  const said = ahead.date || exact || parseDuePhrase191(title).date
  if (said) return said
  // "I have to ring the dentist, and new tyres, but only in March": of the dentist nobody is asked for a day.
  const ofIt = ahead.ambiguous && dayAheadIn(withoutOthers(message, title, true)).ambiguous
  const ambiguous = ofIt ?? parseDuePhrase191(title).ambiguous
  if (!ambiguous) return ''
  const { month, candidate } = ambiguous
  const heard = tellingOf(message, chat.messages)
  const says = memorySays(heard)
  const day = new Date(candidate).toLocaleDateString(listener(heard).locale, inFull)
  return (await isSure(chat, asks[kind], says('due', { month, day, kind }), `${says('yes')}, ${day}`, says('noDate')))
    ? candidate
    : ''
}

/** Further off, a model has rather reckoned badly. */
const isShortlyBefore = (day: string, named: string): boolean =>
  day < named && Date.parse(named) - Date.parse(day) <= 31 * 86_400_000

/**
 * "…, and log 25 pages for today" has a day that is none of the goal's. Of "60000 turnover, and the certificate by end of June" the day is said of the
 * certificate alone, where a model has another for the turnover.
 */
function withoutOthers(message: string, title: string, isKnown: boolean): string {
  const parts = partsOf(message)
  const isNamed = (part: string) => wordsShared(part, title) > 0 || says(part, 'goal', 'task')
  const tellsOther = (part: string) => contentWords104(withoutTimes(part)).size > 1
  const isOther = (part: string) =>
    !isNamed(part) && (isToldAsOrder(part) || (isKnown && tellsOther(part) && parts.some(isNamed)))
  return parts.reduce((left, part) => (isOther(part) ? left.replace(part, ' ') : left), message)
}

const withoutTimes = (part: string) =>
  timesIn(part).reduceRight((left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`, part)

const inFull = { day: 'numeric', month: 'long', year: 'numeric', timeZone: 'UTC' } as const
