import { guard } from '#core/guard'
import { userZone } from '#core/zone'
import { timeContextLine20 } from '#models/date-and-rules'
import { askAfterTalk } from '#models/small-calls'
import { isUnlisted } from '#rules/language/languages'
import { cut, oneLine } from '#rules/text'
import { clockText } from '#rules/time/calendar'
import { isOnce } from '#rules/time/schedule'
import { piecesOf } from '#rules/time/time-pieces'
import { isInPart, type Sense, type Word } from '#rules/time/time-words'
import type { Task } from '#schedule/tasks'
import type { Asked } from '#talk/given-to-branches'

/**
 * "Un'ora dopo", "moved to the day after": no table holds all that people say of a time, and nearly any model can write it down as a date and an
 * hour. Empty where it can't, or where nobody has said such a day or hour.
 */
export async function timeInPlainWords(
  { chat, text, generation }: Asked,
  { title, nextTs, copy }: Pick<Task, 'title' | 'nextTs' | 'copy'>,
  when: string,
): Promise<string> {
  const then = nextTs || copy?.postedFiredAt20
  const former = then ? clockText(then, userZone()) : ''
  const comes = former ? ` ${nextTs ? 'comes' : 'came'} ${former}` : ` is to come “${cut(when, 100)}”`
  const told = `${timeContextLine20()}\nThe reminder “${cut(title, 100)}”${comes}.\nThe user says: “${cut(oneLine(text), 300)}”`
  const question = `${told}\n[When does it come from now on?]`
  const ask = () => askAfterTalk(chat, question, forms, patience, generation.controller.signal)
  const answer = oneLine(await guard('Asking when a reminder is to come', ask, '')).replace(/^["“`]+|["”`.]+$/g, '')
  const isTime = answer.length < longest && /^(?:every .+|\d{4}-\d\d-\d\d)(?: \d\d:\d\d)?$/.test(answer)
  const isSeries = Boolean(copy?.rule) && !isOnce(copy?.rule)
  // What no list knows can't account for it.
  const isRead = isUnlisted(text) || isSaid(answer, { when, text, former, isSeries })
  return isTime && isRead ? answer : ''
}

const patience = 30_000
const longest = 80
const forms =
  'Answer with one line in one of these forms: “2027-03-04 16:00”, “every day 08:00”, “every monday 09:00”, “every 2 hours until 18:00”. If the user doesn’t say when, answer “unclear”.'

interface Told {
  /** What was said of the time, and the whole message. */
  when: string
  text: string
  former: string
  isSeries: boolean
}

/** Whether the words account for the day and the hour. A weak model makes up "tomorrow" or "noon" for "when Ann is back". */
function isSaid(answer: string, { when, text, former, isSeries }: Told): boolean {
  const pieces = piecesOf(when)
  const says = (senses: readonly Sense[]) =>
    pieces.some(({ words }) => words.some(({ sense }) => senses.includes(sense)))
  const isDated = pieces.some(({ date, isOrdinal, words }) => date || isOrdinal || words.some(countsDays))
  const daysApart = (Date.parse(answer.slice(0, 10)) - Date.parse(former.slice(0, 10))) / 86_400_000
  // "Le lendemain", "tags darauf": in one word, and in no table.
  const isNear = [0, 1, 7].includes(Math.abs(daysApart))
  const isDay = answer.startsWith('every') ? isSeries || says(ofSeries) : isNear || isDated || says(ofDay)
  const hours = answer.match(/\d\d:\d\d/g) ?? []
  // "An hour later"
  const shifts = [0, ...spansIn(piecesOf(`${when} ${text}`))]
  const isShift = (hour: string) => shifts.includes(Math.abs(minutesOf(hour) - minutesOf(former.slice(-5))))
  return isDay && hours.every((hour) => isShift(hour) || isHourIn(pieces, hour))
}

const countsDays = ({ sense, value }: Word) => sense === 'unit' && value >= 1440
const ofDay: readonly Sense[] = ['day', 'weekday', 'month', 'months', 'feast', 'next']
const ofSeries: readonly Sense[] = [
  ...(['every', 'eachWeekday', 'eachDate', 'step', 'stepped', 'place', 'weekends'] as const),
  ...(['oneOf', 'perDay', 'perWeek', 'perMonth'] as const),
]

type Pieces = ReturnType<typeof piecesOf>

/** "Siete y pico", "towards noon". "A minute" and "una vez" count something, and are no one o'clock. */
function isHourIn(pieces: Pieces, clock: string): boolean {
  const [h, mi] = [Math.floor(minutesOf(clock) / 60), minutesOf(clock) % 60]
  const numbers = pieces.flatMap(({ form, words, clock: named }, at) => [
    ...(named ? [named.h, named.mi] : []),
    ...words.flatMap(({ sense, value }) => {
      const isOne = value === 1 && !/\d/.test(form) && !pieces[at - 1]?.words.some((word) => word.sense === 'at')
      return sense === 'number' && !isOne ? value : []
    }),
  ])
  const isPart = pieces.some(({ words }) => words.some(({ sense, value }) => sense === 'part' && isInPart(value, h)))
  const isNumber = numbers.includes(h) || numbers.includes(h % 12 || 12)
  return (isNumber || isPart) && (mi % 15 === 0 || numbers.includes(mi))
}

/** In minutes. */
const spansIn = (pieces: Pieces): number[] =>
  pieces.flatMap(({ words }, at) => {
    const counts = (pieces[at - 1]?.words ?? []).filter(({ sense }) => sense === 'number' || sense === 'article')
    return words.flatMap(({ sense, value }) => {
      if (sense === 'span') return value
      return sense === 'unit' ? counts.map((count) => count.value * value) : []
    })
  })

function minutesOf(clock: string): number {
  const [h = 0, mi = 0] = clock.split(':').map(Number)
  return h * 60 + mi
}
