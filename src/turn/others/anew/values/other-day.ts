import { wordsOfUser } from '#chats/others-words'
import type { Chat } from '#core/records'
import { userZone } from '#core/zone'
import { sentencesOf } from '#rules/answers/deed-claims'
import { beforeWhat, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { begunLarge } from '#rules/text'
import { instantIn, wallTimeOf } from '#rules/time/calendar'
import { spokenOf } from '#schedule/correct-last-reminder'
import { withoutQuestions } from '#turn/orders/as-read'
import { hasGap } from '#turn/others/anew/gaps'
import { answerRead, type Line } from '#turn/others/anew/read-here'
import { momentOf } from '#turn/others/anew/values/time-read'
import { eachTimeOf, type TimeTold } from '#turn/others/anew/values/told-times'
import { leadingAnd } from '#turn/others/anew/which-line/lines-meant'
import type { Written } from '#wishes/blocks'

// "Remind me an hour before the tour on Sunday." – "No, the one on Saturday": that tour begins at another hour, and the reminder says so.

const timesTold = (chat: Chat): TimeTold[] => sentencesOf(withoutQuestions(answerRead(chat))).flatMap(eachTimeOf)

/** Where a day alone was said, its hour is that of the letter, if the reminder has come by its time from there. */
export function withHourOfDay(order: Written, chat: Chat): Written {
  const { wish, found } = order
  const { time = '', way = '' } = found
  const day = wish.name === 'planned' && way.startsWith('move') && !hasGap(time) ? wholeTime(time) : null
  if (!day || day.said.clock || !(day.said.weekdays ?? day.said.date)) return order
  const minutes = beforeWhat(wordsOfUser(chat.messages).at(-2) ?? '')?.minutes ?? 0
  const told = timesTold(chat).flatMap(({ time }) =>
    timesIn(time).flatMap(({ said, start, end }) => (said.clock ? momentOf(time.slice(start, end)) : [])),
  )
  const isThen = (moment: string) => {
    const at = wallTimeOf(moment)
    return at !== null && instantIn(at, userZone()) - minutes * 60_000 === spokenOf(chat)?.nextTs
  }
  const isOfDay = (moment: string) => moment.slice(0, aDate) === momentOf(time).slice(0, aDate)
  return told.some(isThen) && told.some(isOfDay) ? { wish, found: { ...found, time: `<${time}>` } } : order
}
/** “2027-01-10” */
const aDate = 10

/** “Tour: on Sunday at 14:15” has the other one there from now on. Empty where it holds neither. */
export function wordsForOther(lines: readonly Line[] | null, chat: Chat): string {
  const [line, ...others] = lines ?? []
  const { text = '' } = spokenOf(chat) ?? {}
  const placeOf = (one: string) => text.toLowerCase().indexOf(one.toLowerCase())
  const now = line?.text.replace(atEnds, '') ?? ''
  const old = timesTold(chat)
    .map((one) => one.text.replace(atEnds, '').replace(leadingAnd, ''))
    .flatMap((one) => [one, one.replace(article, '')])
    .find((one) => !now.endsWith(one) && placeOf(one) >= 0)
  if (!now || others.length > 0 || !old) return ''
  return begunLarge(text.slice(0, placeOf(old)) + now + text.slice(placeOf(old) + old.length))
}
const atEnds = /^\s+|[.,;\s]+$/g
/** “The pool at 21:00” may stand there as “Pool at 21:00”. */
const article = /^(?:the|der|die|das|el|la|los|las|le|les|il|lo|i|o|os|as)\s/i
