import { guard } from '#core/guard'
import { userZone } from '#core/zone'
import { timeContextLine20 } from '#models/date-and-rules'
import { askAfterTalk } from '#models/small-calls'
import { numberWords } from '#rules/records/amounts'
import { cut, oneLine } from '#rules/text'
import { clockText } from '#rules/time/calendar'
import type { Task } from '#schedule/tasks'
import type { Asked } from '#talk/given-to-branches'

/**
 * "Un'ora dopo", "moved to the day after": no table holds all that people say of a time, and nearly any model can write it down as a date and an
 * hour. Empty where it can't, or where the hour is one that nobody has said.
 */
export async function timeInPlainWords(
  { chat, text, generation }: Asked,
  { title, nextTs }: Task,
  when: string,
): Promise<string> {
  const former = nextTs ? clockText(nextTs, userZone()) : ''
  const told = `${timeContextLine20()}\nThe reminder “${cut(title, 100)}” comes ${former}.\nThe user says: “${cut(oneLine(text), 300)}”`
  const question = `${told}\n[When does it come from now on?]`
  const ask = () => askAfterTalk(chat, question, forms, patience, generation.controller.signal)
  const answer = oneLine(await guard('Asking when a reminder is to come', ask, '')).replace(/^["“`]+|["”`.]+$/g, '')
  const hours = answer.match(/\d\d:\d\d/g) ?? []
  const isTime = answer.length < longest && /^(?:every .+|\d{4}-\d\d-\d\d)(?: \d\d:\d\d)?$/.test(answer)
  return isTime && hours.every((hour) => isExplained(hour, former.slice(-5), `${when} ${text}`)) ? answer : ''
}

const patience = 30_000
const longest = 80
const forms =
  'Answer with one line in one of these forms: “2027-03-04 16:00”, “every day 08:00”, “every monday 09:00”, “every 2 hours until 18:00”. If the user doesn’t say when, answer “unclear”.'

/** It was said, or is the one that there was, or as much earlier or later as was said. A weak model makes up "noon" for "when Ann is back". */
function isExplained(hour: string, former: string, text: string): boolean {
  const numbers = (text.toLowerCase().match(/\d+|\p{L}+/gu) ?? []).map((word) => numberWords.get(word) ?? Number(word))
  const isSaid = (...any: number[]) => any.some((number) => numbers.includes(number))
  const [now, before] = [minutesOf(hour), minutesOf(former)]
  const [h, mi, apart] = [Math.floor(now / 60), now % 60, Math.abs(now - before)]
  return hour === former || (isSaid(h, h % 12 || 12) && (mi % 15 === 0 || isSaid(mi))) || isSaid(apart, apart / 60)
}

function minutesOf(clock: string): number {
  const [h = 0, mi = 0] = clock.split(':').map(Number)
  return h * 60 + mi
}
